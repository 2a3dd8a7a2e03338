import { html, nothing, render } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { attempt } from '#src/ui/attempt'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { addMarkup } from '#src/ui/late-screen'
import { ask } from '#src/ui/overlays/dialog'
import { showOverlay } from '#src/ui/overlays/overlays'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import markup from './group-memory-panel.html?raw'
import { androidAgent, askServer, loadPanelContent, type PanelContent, type PanelSelection } from './panel-content'
import './group-memory-panel.css'

type Memory = NonNullable<PanelContent['memory']>

const SWITCHES = [
  { id: 'gm-memory', name: 'memoryEnabled', label: '使用群聊记忆' },
  { id: 'gm-private', name: 'privateRecallEnabled', label: '使用与我的单聊记忆' },
  { id: 'gm-intimacy', name: 'intimacyFilterEnabled', label: '过滤亲密话题（默认开）' },
] as const

const TURN_SETTING_ROWS = [
  { name: 'maxGroupAiReplies', label: '整个群 AI 连续回复上限', hint: '真人发言后，群里 AI 最多连续接话条数（1–3）' },
  { name: 'maxChainDepth', label: 'AI 接龙深度上限', hint: 'AI 回复 AI 的链条深度（1–2）' },
  { name: 'minIntervalSec', label: '同一角色最小间隔（秒）', hint: '你的角色在群里两次发言的最小间隔（≥20）' },
  { name: 'maxPerHour', label: '同一角色每小时上限', hint: '你的角色在群里每小时最多发言条数（1–30）' },
] as const

const control = ({ target }: Event) => target as HTMLInputElement

export const createGroupMemoryPanel = () => {
  addMarkup(markup)
  const api = androidAgent()
  const body = selectElement('#gm-body')!
  let selection: Partial<PanelSelection> = {}
  let server: ReturnType<typeof askServer>
  /** Only the latest loading is drawn. */
  let loadings = 0

  const refresh = async (): Promise<void> => {
    const loading = ++loadings
    const content = await loadPanelContent(selection, server).catch(() => null)
    if (loading !== loadings) return
    // What is shown stays chosen, also when the server next lists the groups in another order.
    if (content?.group) selection = { ...selection, groupId: content.group.id, groupName: content.group.name }
    render(content ? contentHtml(content) : html`<p class="note gm-waiting">加载失败，请稍后重试。</p>`, body)
  }

  const act = async (change: () => unknown) => {
    await attempt(change, '保存失败')
    await refresh()
  }

  const choose = (chosen: Partial<PanelSelection>) => {
    selection = { ...selection, ...chosen }
    return refresh()
  }

  const choiceHtml = ({ account, roles, role, groups, group, bindings }: PanelContent) => {
    const option = (id: string, text: string, chosenId = '') =>
      html`<option value=${id} .selected=${live(id === chosenId)}>${text}</option>`
    const roleOptions = roles.map(({ id, character }) => {
      const isBound = bindings.some(({ localProfileId }) => localProfileId === id)
      return option(id, `${character.name || id}${isBound ? '（已启用）' : ''}`, role?.id)
    })
    const chooseGroup = (event: Event) => {
      const groupId = control(event).value
      return choose({ groupId, groupName: groups.find(({ id }) => id === groupId)?.name })
    }
    return html`
      <h3 class="section">我的角色</h3>
      <div class="gm-who">
        ${homeAvatarHtml(role?.character.avatar ?? '', role?.character.name ?? '')}
        <div>
          <label class="row">
            <span>选择角色</span>
            <select class="pick cut" id="gm-profile" @change=${(event: Event) => choose({ localProfileId: control(event).value })}>
              ${roles.length ? roleOptions : option('', '（还没有角色）')}
            </select>
          </label>
          <label class="row">
            <span>选择群</span>
            <select class="pick cut" id="gm-group" @change=${chooseGroup}>
              ${groups.length ? groups.map(({ id, name }) => option(id, name, group?.id)) : option('', '（先加入一个服务器群）')}
            </select>
          </label>
        </div>
      </div>
      <p class="help">
        ${account ? '' : '该角色需要你的设备在线才能带记忆回复。'}记忆只保存在你的设备（当前存储：${api.groupMemoryStoreKind()}），不会上传到服务器。
      </p>
    `
  }

  const switchesHtml = ({ identity, scope: { policy } }: Memory) => html`
    <h3 class="section">记忆开关</h3>
    ${SWITCHES.map(({ id, name, label }) => {
      const isLocked = name === 'intimacyFilterEnabled' && policy.intimacyFilterLocked
      const save = (event: Event) => act(() => api.setGroupMemoryPolicy(identity, { [name]: control(event).checked }))
      return html`
        <label class="row">
          <span class="text"><span>${label}</span>${isLocked ? html`<span class="small">按设定有人未成年，始终开启</span>` : nothing}</span>
          <input type="checkbox" class="switch" role="switch" id=${id} .checked=${live(policy[name])} ?disabled=${isLocked} @change=${save} />
        </label>
      `
    })}
    <p class="help">在群里不主动提你们私下的亲密或隐私内容。会结合敏感词、内容来源和发送前检查；拿不准时先不发。关闭也不会让 TA 读取别人的私聊。</p>
  `

  const paceHtml = ({ scope, pace }: Memory) => html`
    <h3 class="section">发言节奏<span class="small">（服务器会按上限强制校验）</span></h3>
    ${TURN_SETTING_ROWS.map(({ name, label, hint }) => {
      const id = `gm-turn-${name}`
      // Written at once: a later drawing leaves alone what is being typed into the next field.
      const save = (event: Event) =>
        act(async () => {
          const field = control(event)
          const wanted = Number(field.value)
          field.value = String(pace[name])
          field.value = String((await api.setGroupTurnSettings(scope.scopeKey, { [name]: wanted }))[name])
        })
      return html`
        <label class="row">
          <span class="text"><span>${label}</span><span class="small">${hint}</span></span>
          <input class="input figures" type="number" inputmode="numeric" min="0" id=${id} .value=${String(pace[name])} @change=${save} />
        </label>
      `
    })}
  `

  const entriesHtml = ({ identity, scope: { summary }, entries }: Memory) => {
    const entryHtml = ({ id, content, pinned, strength, recallCount, status }: Memory['entries'][number]) => html`
      <article class="gm-entry">
        <p class="voice">${pinned ? html`<span class="sign">📌 ${icon('pin')}</span>` : nothing}${content}</p>
        <div>
          <span class="small figures">强度 ${strength.toFixed(2)} · 想起 ${recallCount} 次 · ${status === 'dormant' ? '休眠' : '活跃'}</span>
          <button class="reach" @click=${() => act(() => api.pinGroupMemoryEntry(identity, id, !pinned))}>${pinned ? '取消置顶' : '置顶'}</button>
          <button class="reach" @click=${() => act(() => api.deleteGroupMemoryEntry(identity, id))}>删除</button>
        </div>
      </article>
    `
    return html`
      <h3 class="section">本群记忆（${entries.length} 条）</h3>
      ${repeat(entries, ({ id }) => id, entryHtml)}
      ${entries.length ? nothing : html`<p class="note">还没有本群记忆。群聊进行一段时间后，会自动把重要的约定和事情记在这里（仅本机）。</p>`}
      ${summary ? html`<div class="gm-summary"><p class="small">滚动摘要（${summary.length} 字）：</p><p class="voice">${summary}</p></div>` : nothing}
    `
  }

  const storageHtml = ({ identity, scope }: Memory) => {
    const clear = async () => {
      const question = { title: '确定清除这个群在本机的全部记忆？', note: '服务器群消息不受影响。' }
      if (await ask({ ...question, yes: '清除', no: '取消', danger: true }))
        await act(() => api.clearGroupMemoryScope(identity))
    }
    return html`
      <h3 class="section">存储与整理</h3>
      <p class="note figures">已压缩到 seq ${scope.compactedThroughSeq}；本地原文缓存 ${scope.rawCount} 条；清空水位 ${scope.clearedThroughSeq}。</p>
      <button class="button wide danger" id="gm-clear" @click=${clear}>清除本群记忆<span class="small">（只删本机记忆，不删服务器群消息）</span></button>
    `
  }

  const invitationHtml = ({ account, role, group }: PanelContent) => {
    const enable = () =>
      api.bindGroupMemoryCharacter({ ...account!, localProfileId: role!.id, serverCharacterId: role!.id })
    return html`
      <h3 class="section">启用群聊记忆</h3>
      <p class="note">选好角色和群后，群回复将由你的设备带记忆生成：上下文 = 本群最近消息 + 本群记忆 + 你们单聊里允许使用的记忆 + 筛选过的公开人设。需要设备在线；离线时该角色不会自动回复。</p>
      <button class="button wide" id="gm-enable" ?disabled=${!account || !role || !group} @click=${() => act(enable)}>为所选角色启用（本机记忆）</button>
    `
  }

  const contentHtml = (content: PanelContent) => {
    const { memory } = content
    const sections = [switchesHtml, paceHtml, entriesHtml, storageHtml]
    return [choiceHtml(content), memory ? sections.map((section) => section(memory)) : invitationHtml(content)]
  }

  return {
    open(chosen: Partial<PanelSelection> = {}): Promise<void> {
      render(html`<p class="note gm-waiting">加载中…</p>`, body)
      showOverlay('gm-panel')
      server = askServer({ ...selection, ...chosen })
      return choose(chosen)
    },
  }
}
