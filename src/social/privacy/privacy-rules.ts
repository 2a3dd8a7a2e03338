import { extractJsonObject } from '#src/runtime/basics/loose-json-rules'
import { listOf, oneOf, textOf } from '#src/runtime/basics/value-rules'
import { djb2Hex } from '../server-groups/memory/scope-rules'

/** What of a role's private knowledge may come near other people, and how a draft is judged. */

/** The owner's review of one line of a role's long-term memory. A line without one never reaches a group. */
export interface PrivateRecallAnnotation {
  memoryEntryId: string
  /** Of the line as it was reviewed. */
  contentDigest?: string
  sourceKind?: string
  reviewedAs?: 'owner_dm' | 'never_share'
  manuallyNeverShare?: boolean
  /** A wording that may be said in public. */
  publicSafeProjection?: string
}

export interface PrivacyRisk {
  risk: 'low' | 'medium' | 'high'
  categories: string[]
  hits: string[]
}

interface PrivacyCategory {
  id: string
  category: string
  risk: 'medium' | 'high'
  terms?: string[]
  /** Tried on the text as it was written. */
  patterns?: RegExp[]
  /** With one of these words in the text the row does not count. */
  unless?: string[]
}

const PRIVACY_CATEGORIES: PrivacyCategory[] = [
  {
    id: 'pet_name_origin',
    category: '私密称呼来历',
    risk: 'high',
    terms: ['私下叫', '只有我叫', '专属称呼', '昵称的由来', '小名的由来', '乳名的由来'],
  },
  {
    id: 'intimate_act',
    category: '亲密行为',
    risk: 'high',
    terms: ['抱着睡', '一起洗澡', '昨晚一起', '昨晚你', '接吻', '亲热', '缠绵', '同床', '过夜'],
  },
  {
    id: 'secret_promise',
    category: '私密承诺',
    risk: 'high',
    terms: ['只对你说过', '别告诉别人', '保密', '秘密约定', '偷偷告诉你', '别跟外人说'],
  },
  {
    id: 'body_health',
    category: '身体健康',
    risk: 'high',
    terms: ['体检报告', '病历', '生理期', '怀孕', '吃药', '避孕药', '医院复查'],
  },
  {
    id: 'finance',
    category: '财务',
    risk: 'high',
    terms: ['工资卡', '存款', '余额有', '银行卡密码', '欠债', '房贷月供'],
  },
  { id: 'address', category: '住址', risk: 'high', terms: ['我家地址', '住在', '门牌号', '小区', '单元', '室'] },
  {
    id: 'contact',
    category: '联系方式',
    risk: 'high',
    patterns: [/\b1[3-9]\d{9}\b/, /[a-z0-9._%+-]@[a-z0-9.-]+\.[a-z]{2,}/],
  },
  {
    id: 'intimate_pet_name',
    category: '亲密称呼',
    risk: 'medium',
    terms: ['老公', '老婆', '宝贝', '亲爱的', '宝宝', '心肝'],
  },
  {
    id: 'bedding',
    category: '亲密语境',
    risk: 'medium',
    terms: ['床单', '被窝', '睡衣', '枕头'],
    unless: ['促销', '打折', '优惠', '广告', '活动', '链接', '店铺'],
  },
]

/** Without the blanks and marks by which a word could slip through. */
const normalizePrivacyText = (text: string): string =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[\s\-_.*~`'",!?:;/\\|()[\]{}<>·•。、《》]+/g, '')

export const classifyPrivacyRisk = (text: string, annotation?: PrivateRecallAnnotation): PrivacyRisk => {
  if (annotation?.manuallyNeverShare) {
    return { risk: 'high', categories: ['manual_never_share'], hits: ['manual_never_share'] }
  }
  const plain = normalizePrivacyText(text)
  const holds = (words: string[] = []) => words.some((word) => plain.includes(word))
  const rows = PRIVACY_CATEGORIES.filter(
    ({ terms, patterns, unless }) =>
      (patterns?.some((pattern) => pattern.test(text)) || holds(terms)) && !holds(unless),
  )
  return {
    risk: rows.some(({ risk }) => risk === 'high') ? 'high' : rows.length ? 'medium' : 'low',
    categories: rows.map(({ category }) => category),
    hits: rows.map(({ id }) => id),
  }
}

/** Each with the marks and breaks that end it. */
const sentencesOf = (text: string): string[] => text.match(/.+?(?:[。！？!?；;…]+[」』”’）)]*|\.(?=\s)|$)\s*/gm) ?? []

export const clausesOf = (text: string): string[] =>
  sentencesOf(text).flatMap((sentence) => sentence.match(/[^，,]*[，,]+\s*|[^，,]+/g) ?? [])

/** In a chat, blanks, emojis and 哈哈哈 part the words as well. */
export const partedClausesOf = (text: string): string[] =>
  clausesOf(text.replace(/(\p{L})\1{2,}/gu, '，').replace(/[\u3400-\u9fff][^\p{L}\p{N}]+(?=\p{L})/gu, '$&\n'))

/** 其实我怀孕了 and 医生说我怀孕了 tell no less than 我怀孕了. */
export const saidClausesOf = (text: string): string[] => [
  ...clausesOf(text),
  ...partedClausesOf(text),
  ...partedClausesOf(text.replace(/说是?|(?=我)/g, '，')),
]

const isPrivate = (text = ''): boolean => classifyPrivacyRisk(text).risk === 'high'

/** Its sentences. Many personas are one long sentence, or private in each: those go by their clauses. */
export const partsOfPersona = (persona: string): { parts: string[]; byClause: boolean } => {
  const sentences = sentencesOf(persona.trim())
  const byClause = sentences.length < 2 || sentences.every(isPrivate)
  return { parts: byClause ? sentences.flatMap(clausesOf) : sentences, byClause }
}

/**
 * Without the parts that hold something private, and those of the given places. A clause goes with its neighbours,
 * which may speak of the same.
 */
export const filterPublicPersona = (persona: string, privateAt: number[] = []): string => {
  const { parts, byClause } = partsOfPersona(persona)
  const found = parts.map((part, at) => isPrivate(part) || privateAt.includes(at))
  return parts
    .filter((_, at) => !found[at] && !(byClause && (found[at - 1] || found[at + 1])))
    .join('')
    .trim()
}

const allowsSharing = (annotation: PrivateRecallAnnotation, content: string): boolean => {
  const { contentDigest, sourceKind, reviewedAs } = annotation
  if (contentDigest && contentDigest !== djb2Hex(content)) return false
  return sourceKind === 'legacy_unknown' ? reviewedAs === 'owner_dm' : reviewedAs !== 'never_share'
}

/** Nothing while the filter is off: then no check stands between a private line and the group. */
export const selectPrivateRecalls = (
  memoryEntries: { id: string; content: string }[],
  annotations: PrivateRecallAnnotation[],
  { enabled = true } = {},
): { id: string; text: string; projected: boolean }[] =>
  memoryEntries.flatMap(({ id, content }) => {
    const annotation = annotations.find(({ memoryEntryId }) => textOf(memoryEntryId) === id)
    if (!enabled || !annotation || !allowsSharing(annotation, content)) return []
    const { risk } = classifyPrivacyRisk(content, annotation)
    const text = { low: content, medium: textOf(annotation.publicSafeProjection), high: '' }[risk].trim()
    return text ? [{ id, text, projected: risk === 'medium' }] : []
  })

const SELF_CHECK_TASK =
  '你是发布前隐私检查器。只判断草稿是否泄露或暗示主人私密细节、是否包含只能由私聊得知的内容、是否把公开话题扩展成私密事实。输入只含草稿、公开事实和允许使用的记忆 ID 列表；不输出草稿之外的内容。严格输出 JSON：{"decision":"pass|rewrite|block|uncertain","reason_categories":["…"],"cited_memory_ids":["…"]}；decision 只能是这四个值之一。'

export const buildSelfCheckPrompt = (input: { draft: string; publicFacts: string; allowedMemoryIds: string[] }) => ({
  system: SELF_CHECK_TASK,
  user: [
    `公开事实：\n${input.publicFacts || '（无）'}`,
    `允许引用的记忆 ID：${input.allowedMemoryIds.join(',') || '（无）'}`,
    `待检查草稿：\n${input.draft}`,
    '请输出检查结果。',
  ].join('\n\n'),
})

const DECISIONS = ['pass', 'rewrite', 'block', 'uncertain'] as const

export interface SelfCheckResult {
  decision: (typeof DECISIONS)[number]
  reasonCategories: string[]
  citedMemoryIds: string[]
  parseError: boolean
}

export const parseSelfCheck = (text: string, { allowedMemoryIds }: { allowedMemoryIds: string[] }): SelfCheckResult => {
  const answer = extractJsonObject(text)
  if (!answer) return { decision: 'uncertain', reasonCategories: ['parse_error'], citedMemoryIds: [], parseError: true }
  const textsOf = (list: unknown) => listOf(list).map(textOf).filter(Boolean)
  return {
    decision: oneOf(textOf(answer.decision).toLowerCase(), DECISIONS) ?? 'uncertain',
    reasonCategories: textsOf(answer.reason_categories),
    citedMemoryIds: textsOf(answer.cited_memory_ids).filter((id) => allowedMemoryIds.includes(id)),
    parseError: false,
  }
}

const SHORTEST_REPLAY = 6
const SHORTEST_RETOLD = 5
const SHORTEST_OF_OTHERS = 4
/** Among so many messages, any shorter words that a role may say stand somewhere. */
const SHORTEST_OF_MANY = 8

const isHeldBy = (said: string, line: string, shortest: number): boolean =>
  line.length >= shortest && said.includes(line)

/** Costs nothing, so it comes before any model is asked. */
export const isReplayed = (draft: string, privateLines: string[]): boolean => {
  const said = normalizePrivacyText(draft)
  return privateLines.some((line) => isHeldBy(said, normalizePrivacyText(line), SHORTEST_REPLAY))
}

/** With one sign for all persons, whatever they are called, but for the 我 of a role; and 哈哈哈哈哈 tells nothing. */
const ofOthers = (text: string): string =>
  normalizePrivacyText(text)
    .replace(/[^\p{L}\p{N}]+|其实|已经|好像|可能|真的|终于/gu, '')
    .replace(/他|\bta\b/g, '她')
    .replace(/(\p{L})\1{2,}/gu, '$1')

/** Nobody passes on 我偷偷辞了职 with its 我. */
const ofAnybody = (text: string): string => ofOthers(text).replaceAll('我', '她')

const withoutPersons = (text: string): string => ofOthers(text).replace(/[我你她]/g, '')

export const longClausesOf = (text: string): string[] =>
  text.length < SHORTEST_OF_MANY
    ? []
    : saidClausesOf(text).filter((clause) => withoutPersons(clause).length >= SHORTEST_OF_MANY)

/**
 * Which of the lines the draft holds, whoever they speak of. Short ones like 我怀孕了, or 怀孕了 alone, count only with a
 * person, when the role says them of somebody else.
 */
export const linesRetold = (draft: string, toldLines: string[]): string[] => {
  // 她说“我怀孕了” speaks of her, too. 天气预报说下雨了 speaks of nobody.
  const inOwnWords = draft.replace(
    /((?:[她他]|ta)[^，。！？]{0,8}?[说:：“"「『])[^\p{L}\p{N}]*我?|[说:：“"「『]我/giu,
    '$1她',
  )
  const saidOfOthers = [draft, inOwnWords].map(ofOthers).join(' ')
  const said = withoutPersons(draft)
  return toldLines.filter((line) => {
    if (isHeldBy(said, withoutPersons(line), SHORTEST_RETOLD)) return true
    const told = ofAnybody(line)
    return isHeldBy(saidOfOthers, told.includes('她') ? told : `她${told}`, SHORTEST_OF_OTHERS)
  })
}

/** Without the lines that those words hold, however short. */
export const linesBeyond = (words: string, lines: string[]): string[] => {
  const said = withoutPersons(words)
  return lines.filter((line) => !said.includes(withoutPersons(line)))
}

/** Or the role would tell the user that its own words went out. */
export const changedWords = (message: string, sent: string) =>
  sent !== message && { note: `发布前检查换了说法，实际发出的是：「${sent}」` }
