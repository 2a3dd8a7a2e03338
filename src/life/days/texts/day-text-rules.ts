import type { TimelineEntry } from '../../types'

/** What an entry of the day says: its title, and a sentence below it. */
export type DayText = readonly [title: string, description: string]

export type Occupation = 'executive' | 'medical' | 'education' | 'legal' | 'creative' | 'general'

/** The first whose word the role's identity contains. */
const OCCUPATIONS: readonly (readonly [Occupation, readonly string[]])[] = [
  ['executive', ['总裁', 'ceo', '经理', '高管', '创业', '老板', '董事']],
  ['medical', ['医生', '护士', '医院', '诊所', '医疗']],
  ['education', ['学生', '老师', '教授', '学校', '研究员']],
  ['legal', ['律师', '法务', '律所']],
  ['creative', ['模特', '演员', '艺人', '摄影', '主播', '导演', '舞者']],
]

export const occupationOf = (identities: string): Occupation => {
  const written = identities.toLowerCase()
  return OCCUPATIONS.find(([, words]) => words.some((word) => written.includes(word)))?.[0] ?? 'general'
}

/** Five stretches of a working day, in their order. */
export const workTexts = (occupation: Occupation, identity: string): readonly DayText[] => {
  const texts: Record<Occupation, readonly DayText[]> = {
    executive: [
      ['晨间经营简报', '核对关键业务数字、风险提示和待决事项，圈出今天必须亲自处理的节点。'],
      ['管理层周转会议', '听各负责人汇报进度，明确优先级、资源归属与当日交付。'],
      ['审批预算与关键文件', '逐项审阅预算、合同与授权申请，只在信息充分时落笔批准。'],
      ['合作谈判', '与合作方围绕条件、风险边界和下一步承诺进行谈判，不把细节留成空话。'],
      ['项目复盘与决策下达', '整理会后结论，给负责人下达明确决策、负责人和截止节点。'],
    ],
    medical: [
      ['查房与病例判断', '逐床确认关键变化，与团队同步当天需要优先处理的风险。'],
      ['门诊或诊疗安排', '围绕已排定的患者完成问诊、判断和解释，不凭空补全病情。'],
      ['病历与检查结果复核', '回看检查结果和病历记录，补齐需要追踪的诊疗信息。'],
      ['跨科沟通', '就复杂个案与相关科室交换意见，确认下一步配合方式。'],
      ['交接与当日收尾', '把未完事项、观察重点和交接信息写清，避免把风险带到下一班。'],
    ],
    education: [
      [
        identity.includes('学生') ? '课程与研讨' : '课程准备与授课',
        '围绕当天的课题进入学习或教学状态，记录真正需要继续处理的问题。',
      ],
      ['资料检索与笔记整理', '把分散资料归到当前主题下，分清事实、问题和待验证的想法。'],
      ['小组讨论或答疑', '和相关同伴对齐分工、观点或反馈，不把未发生的结论写成事实。'],
      ['专注完成阶段任务', '处理论文、项目、备课或实验中的一个明确部分。'],
      ['复盘学习进度', '整理当日收获和明天的切入点，为下一次学习留下清晰入口。'],
    ],
    legal: [
      ['案件材料梳理', '核对事实、证据和时间线，把需要补证或确认的部分单独标出。'],
      ['客户沟通', '围绕已知事项解释选择、风险和下一步，不夸大未确认的结果。'],
      ['文件审阅与批注', '逐条核对条款、权利义务与潜在风险，形成可执行的修改意见。'],
      ['谈判或庭前准备', '为沟通、谈判或程序节点准备立场、材料和备选方案。'],
      ['案件推进与交办', '确认当前结论、责任人和期限，把后续工作交到明确的人手里。'],
    ],
    creative: [
      ['创作与工作准备', '核对脚本、分镜、服装或现场安排，让创作进入可执行状态。'],
      ['拍摄、排练或录制', '围绕当天已排定的工作进行表演、拍摄或录制。'],
      ['素材回看与调整', '查看已完成部分，记录需要修正或继续打磨的细节。'],
      ['沟通档期与合作细节', '确认已知的工作安排、合作边界和后续准备事项。'],
      ['整理创作收尾', '归纳今日素材和待办，为下一次工作留好衔接。'],
    ],
    general: [
      [`梳理${identity}的当日重点`, '把需要推进的事项按轻重排序，避免被零碎消息带着走。'],
      ['与协作对象对齐进度', '核对正在进行的事项、分工和需要确认的边界。'],
      ['完成核心工作段', '留出一段不被打扰的时间，专注完成最重要的一部分工作。'],
      ['处理反馈与细节', '逐项回应已知反馈，把模糊处落到具体的下一步。'],
      ['整理交付与明日入口', '收拢今天的结果，留下一份能接着往下做的清单。'],
    ],
  }
  return texts[occupation]
}

/** What a person does with free time, beside the interests of its own. */
export const PASTIMES: readonly string[] = [
  '整理私人阅读',
  '处理长期计划',
  '观看行业内容',
  '联系重要的人',
  '安静地听一会儿音乐',
  '认真收拾一次住处',
]

/** The second half of a long stretch gets words of its own. */
export const DETAILS: Partial<Record<TimelineEntry['activityType'], readonly DayText[]>> = {
  work: [
    ['推进关键节点', '把上午定下的最重要一件事往前推，直到可交付的状态。'],
    ['跨线协调与反馈', '和需要配合的人核对进度，把模糊处定成明确的下一步。'],
    ['处理细节与文书', '处理堆积的审批、回复与记录，给思绪清出空间。'],
  ],
  personal: [
    ['安静的独处时光', '不安排任何事，只让一天里紧着的部分松下来。'],
    ['处理生活琐事', '把一直拖着的杂事清掉几件，心里也跟着整齐。'],
    ['给明天留准备', '看一眼明天的安排，把需要带的东西先放好。'],
  ],
  meal: [
    ['慢慢吃完一顿饭', '不赶时间地吃，顺手翻翻今天留下的消息。'],
    ['饭后短暂走动', '离开桌子走一走，让下午的节奏缓一缓。'],
  ],
  morning: [['整理状态与出门准备', '确认今天的重点，把出门前的事项一件件做完。']],
}

/** Some words are true in a part of the day only, which its minutes bound. */
export type Mood = readonly [type: string, text: string, from?: number, until?: number]

const EVENING = 1080

export const MOODS: readonly Mood[] = [
  ['专注', '把注意力收在当下，心里很安静。'],
  ['满足', '事情在往前走，心情也慢慢松下来。'],
  ['疲惫', '有一点累，决定不再把自己绷得太紧。'],
  ['平静', '没有什么大事，刚好享受这一段安静。'],
  ['雀跃', '一件小事顺利得比预想快，脚步都轻了一点。'],
  ['松弛', '绷了一整天，这一段终于可以什么都不想。', EVENING],
  ['低落', '有一点说不清的沉，没有原因，也不严重。'],
  ['期待', '想起晚些时候的计划，做事都更有劲了。', 0, EVENING],
]

export const MISSING_YOU = '惦念'

/** When a role thinks of the user. */
export interface Thinking {
  activityType: TimelineEntry['activityType']
  talkedYesterday: boolean
  /** The first chat of the day is still to come. */
  isBeforeChat: boolean
}

/** Thoughts of the user, on days on which the two have talked. Some are true at some times only. */
export const THOUGHTS_OF_YOU: readonly (readonly [text: string, isTrue?: (when: Thinking) => boolean])[] = [
  ['短暂想起你，又把手头的事做好。'],
  ['忙里偷闲看了眼手机，猜你此刻在做什么。'],
  ['想起昨天和你说话的语气，忍不住笑了一下。', ({ talkedYesterday }) => talkedYesterday],
  ['路过一个你可能喜欢的地方，多看了两眼。', ({ activityType }) => activityType === 'commute'],
  [
    '到了饭点才想起，今天还没和你说上一句话。',
    ({ activityType, isBeforeChat }) => activityType === 'meal' && isBeforeChat,
  ],
  ['把你随手说的一句话又想了一遍，认真记下了。'],
]
