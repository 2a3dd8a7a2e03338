/*
 * Builds the inputs of the life settings and arranges them for the browser or the phones. The
 * markup carries no stored values: the settings page finds the inputs by `name`, fills them and
 * reads them back, so a name must match the key of the value it stands for. Small helpers make one
 * kind of field each, `fieldsHtml` makes the set, and `settingsFieldsHtml` only decides on order
 * and grouping.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { icon } from '#src/ui/icons/icon'
import { isAndroid, isNativeApp } from '#src/ui/web-view/platform'
import { normalizeClockText } from '../../pages/archive-rules'

/*
 * The fields of the life settings, by the names of what they set. The browser shows them one after another;
 * the phones put them away in folds and speak of them more softly.
 */

type Choices = readonly (readonly [value: string, label: string])[]

/**
 * No checked state is bound here, so drawing the form again leaves the user's switch as it stands.
 */
const toggle = (name: string, id: string, label: string, note = '') => html`
  <label class="choice">
    <span class="text">${label}${note ? html`<span class="help">${note}</span>` : nothing}</span>
    <input type="checkbox" class="switch" role="switch" name=${name} id=${id} />
  </label>
`

/**
 * `maxlength` is 80 unless given; the zone takes 64 and the interests 200.
 */
const words = (name: string, id: string, label: string, placeholder: string, maxlength = 80) => html`
  <label class="field">
    <span class="label">${label}</span>
    <input class="input" name=${name} id=${id} maxlength=${maxlength} placeholder=${placeholder} autocomplete="off" />
  </label>
`

/**
 * Runs when the field loses focus, so the user sees the tidied time. The placeholder goes along as
 * the fallback, which makes it more than a hint.
 */
const tidyClock = ({ target }: Event) => {
  const field = target as HTMLInputElement
  field.value = normalizeClockText(field.value, field.placeholder)
}

/**
 * `inputmode="numeric"` is also the mark by which the settings page knows a clock field and
 * normalizes it on reading. Without it the raw text would be saved.
 */
const clock = (name: string, id: string, label: string, usual: string) => html`
  <label class="field">
    <span class="label">${label}</span>
    <input
      class="input figures"
      name=${name}
      id=${id}
      maxlength="5"
      placeholder=${usual}
      inputmode="numeric"
      autocomplete="off"
      @blur=${tidyClock}
    />
  </label>
`

/**
 * The radios share one name, and the reader takes the value of the checked one. Values are
 * strings, so a stored number is compared in its string form: a limit of 3 checks '3'.
 */
const choice = (name: string, id: string, label: string, choices: Choices) => html`
  <div class="field" id=${id} role="radiogroup" aria-label=${label}>
    <span class="label">${label}</span>
    <div class="segment">
      ${choices.map(
        ([value, shown]) =>
          html`<label><input type="radio" name=${name} value=${value} /><span>${shown}</span></label>`,
      )}
    </div>
  </div>
`

const pair = (...fields: TemplateResult[]) => html`<div class="pair">${fields}</div>`

/**
 * Asked at each drawing, with the phones' wording first and the browser's second.
 */
const softly = (onPhones: string, inBrowser: string): string => (isNativeApp() ? onPhones : inBrowser)

/**
 * Keys are for the layout below only; what is saved goes by the first argument of each helper.
 * `autonomy` is `nothing` except on Android, so elsewhere the form has no such input to read.
 */
const fieldsHtml = () => ({
  enabled: toggle('enabled', 'world-enabled', softly('开启他的日常', '启用角色生活世界')),
  autonomy: isAndroid()
    ? toggle('androidWorldAutonomy', 'android-world-autonomy', '允许 TA 自主调整身份、作息、兴趣和未来的自由安排')
    : nothing,
  spark: toggle(
    'chatSparkEnabled',
    'world-chat-spark-enabled',
    softly('聊天后点亮每日火花', '启用每日聊天火花（当天双方真实往返后点亮）'),
  ),
  reflection: toggle(
    'modelReflectionEnabled',
    'world-model-reflection-enabled',
    '由 TA 自己写下「今天想说」',
    '使用这个角色已配置的模型；每个日程版本至多调用一次，会消耗模型额度。',
  ),
  zone: words('timezone', 'world-timezone', '时区（IANA）', 'Asia/Shanghai', 64),
  archiveTime: clock(
    'generationTime',
    'world-generation-time',
    softly('每天整理手账的时间', '每日归档（24 小时）'),
    '23:30',
  ),
  moods: choice('moodFrequency', 'world-mood-frequency', softly('心情分享频率', '心情频率'), [
    ['off', '关闭'],
    ['low', '低频'],
    ['medium', '适中'],
    ['high', '偏高'],
  ]),
  mentions: choice(
    'userMentionLimit',
    'world-mention-limit',
    softly('每天最多分享几次心情（0 为不分享）', '每天最多想起你几次（心情，0=不写）'),
    ['0', '1', '2', '3', '4', '5'].map((count) => [count, count]),
  ),
  identity: words('identity', 'world-identity', '主身份', '例如：总裁、医生、学生'),
  secondIdentity: words('secondaryIdentity', 'world-identity-secondary', '副身份（可选）', '例如：丈夫、创始人'),
  sleep: pair(
    clock('sleepStart', 'world-sleep-start', '睡觉（24 小时）', '23:30'),
    clock('sleepEnd', 'world-sleep-end', '起床（24 小时）', '07:30'),
  ),
  work: pair(
    clock('workStart', 'world-work-start', '工作开始（24 小时）', '09:30'),
    clock('workEnd', 'world-work-end', '工作结束（24 小时）', '18:00'),
  ),
  places: pair(
    words('homeLocation', 'world-home-location', '家', '家'),
    words('workLocation', 'world-work-location', '工作地点', '工作地点'),
  ),
  interests: words('interests', 'world-interests', '兴趣（用逗号分隔）', '阅读、健身、散步', 200),
})

/**
 * A closed fold still has its inputs in the document, so they are filled and saved like the
 * others. `open` is the same at each drawing, and lit writes only changed values, so a fold the
 * user has moved stays that way.
 */
const fold = (title: string, open: boolean, ...fields: (TemplateResult | typeof nothing)[]) => html`
  <details class="life-fold" ?open=${open}>
    <summary class="row"><span class="text">${title}</span>${icon('down')}</summary>
    ${fields}
  </details>
`

export const settingsFieldsHtml = () => {
  const f = fieldsHtml()
  // The browser's layout leaves out `autonomy`; a field added to `fieldsHtml` must be placed in
  // both layouts to be seen in both.
  if (!isNativeApp())
    return html`
      ${f.enabled} ${f.spark} ${f.reflection} ${pair(f.zone, f.archiveTime)} ${f.moods} ${f.mentions}
      ${pair(f.identity, f.secondIdentity)} ${f.sleep} ${f.work} ${f.places} ${f.interests}
    `
  return html`
    ${f.enabled} ${f.autonomy}
    ${fold('他的日常', true, f.identity, f.secondIdentity, f.places, f.interests)}
    ${fold('作息习惯', false, f.sleep, f.work)} ${fold('与你的联系', false, f.spark, f.moods, f.mentions)}
    ${fold('今日小记', false, f.reflection, f.archiveTime)} ${fold('更多设置', false, f.zone)}
  `
}
