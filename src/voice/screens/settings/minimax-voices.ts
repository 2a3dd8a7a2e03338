/*
 * Lists the voices of a MiniMax account in searchable tabs, plays them on request and puts the
 * chosen id into the settings form. The state lives in the closure of createMinimaxVoices;
 * handlers change it and then call renderMinimaxVoices, which draws tabs and rows afresh from it.
 * Opening clears the list, shows the overlay with a loading notice and then waits for load. A
 * voice from the creation panel comes back through useCreated, which adds it to the list and has
 * the settings screen activate it.
 */
import { html, nothing, render } from 'lit-html'
import { selectElement, writeText } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { addMarkup } from '#src/ui/late-screen'
import { hideOverlay, showOverlay } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import {
  type MinimaxVoice,
  type MinimaxVoiceType,
  matchesSearch,
  minimaxVoicesIn,
} from '../../speech/minimax-voice-rules'
import { speechOutput } from '../speech/page-speech'
import { hasVoicePlugin, speechSettings } from '../speech/speech-settings'
import { type CreatedVoice, createVoiceCreation } from './minimax-create'
import { previewMinimaxVoice } from './minimax-preview'
import markup from './minimax-voices.html?raw'
import { entered, field, minimaxAccount } from './service-fields'

interface VoiceSettingsScreen {
  tell(status: string): void
  /** Saves this voice as the active role's. */
  activate(voiceId: string): Promise<void>
}

const OVERLAY = 'ov-minimax-voices'

const TABS: [MinimaxVoiceType, string][] = [
  ['system', '官方音色'],
  ['cloning', '我的克隆'],
  ['generation', '我的设计'],
]

/**
 * Messages of a preview that was cut short by a newer one or by a stop. They are no failure to the
 * user, so the status line is cleared instead.
 */
const SUPERSEDED = /新试听已开始|语音已停止/

const tell = (text: string) => writeText('minimax-status', text)

/** The voices of the user's MiniMax account; answers the way to open them. */
export const createMinimaxVoices = (settings: VoiceSettingsScreen): (() => Promise<void>) => {
  addMarkup(markup)
  let voices: MinimaxVoice[] = []
  /** Stands in the place of the list until there is one. */
  let notice = ''
  let tab: MinimaxVoiceType = 'system'
  let selectedId = ''
  // An object of its own for each preview, so that two previews of one voice can be told apart.
  let preview: { id: string } | null = null
  // Number of the latest load; an answer that belongs to an earlier one is dropped.
  let opening = 0

  const findVoice = (id: string) => voices.find((voice) => voice.id === id)

  const choose = ({ id }: MinimaxVoice) => {
    selectedId = id
    tell(`已选中 ${id}，点「使用这个音色」后回填。`)
    renderMinimaxVoices()
  }

  const previewListedVoice = async ({ id, name }: MinimaxVoice) => {
    const mine = { id }
    preview = mine
    selectedId = id
    tell(`正在试听「${name}」…`)
    renderMinimaxVoices()
    // Success and failure both become a status text, so what follows runs for either.
    const outcome = await previewMinimaxVoice(id, 'speech-02-hd').then(
      () => `「${name}」试听完成。`,
      ({ message }: Error) => message || '试听失败，请检查 MiniMax 配置。',
    )
    // Compared by identity, not by id: after a second tap on the same voice, the end of the first
    // preview must not clear the playing mark of the second.
    if (preview !== mine) return
    preview = null
    tell(SUPERSEDED.test(outcome) ? '' : outcome)
    renderMinimaxVoices()
  }

  const tabHtml = ([type, name]: [MinimaxVoiceType, string]) => {
    const show = () => {
      tab = type
      renderMinimaxVoices()
    }
    // Counts the whole category; the search narrows the rows but not these numbers.
    const count = voices.filter((voice) => voice.type === type).length
    return html`<button role="tab" class=${type === tab ? 'on' : ''} aria-selected=${type === tab} @click=${show}>${name} ${count}</button>`
  }

  const rowHtml = (voice: MinimaxVoice) => {
    const isSelected = voice.id === selectedId
    const isPlaying = voice.id === preview?.id
    return html`
      <div class="row ${isSelected ? 'selected' : ''}">
        <button class="text" aria-pressed=${isSelected} @click=${() => choose(voice)}>
          <b>${voice.name}</b>
          ${voice.description ? html`<span class="note">${voice.description}</span>` : nothing}
          <code>${voice.id}</code>
        </button>
        ${isSelected ? icon('check') : nothing}
        <button class="button slim quiet ${isPlaying ? 'playing' : ''}" @click=${() => previewListedVoice(voice)}>${isPlaying ? '播放中' : '试听'}</button>
      </div>
    `
  }

  const renderMinimaxVoices = () => {
    const search = entered('minimax-search')
    const shown = voices.filter((voice) => voice.type === tab && matchesSearch(voice, search))
    // The notice goes first, since an empty list means little while it is loading or after it
    // failed. After that, a search without a hit is told apart from an empty category.
    const empty = notice || (search ? '没有搜到这个音色' : '这个分类暂时没有音色')
    render(TABS.map(tabHtml), selectElement('#minimax-tabs')!)
    render(shown.length ? shown.map(rowHtml) : html`<p class="note">${empty}</p>`, selectElement('#minimax-list')!)
  }

  const stopPreview = () => {
    // Speech is stopped when a preview of this list is running, so closing the list does not cut
    // off other speech.
    if (preview) speechOutput().stopSpeaking()
    // With this cleared, the waiting previewListedVoice finds that it is no longer current and
    // leaves the status alone.
    preview = null
    renderMinimaxVoices()
  }

  const useSelected = () => {
    if (!selectedId) return tell('先选择一个音色。')
    // The id may come from the form and be missing in the list, when it was typed by hand; it is
    // then used without a name.
    const voice = findVoice(selectedId)
    // This fills the form and saves nothing; the settings screen does that.
    field('tts-minimax-voice').value = selectedId
    settings.tell(`已选择${voice ? `「${voice.name}」` : ''}，点完成后正式保存。`)
    hideOverlay(OVERLAY)
  }

  const useCreated = async ({ voiceId: id, type }: CreatedVoice) => {
    const name = type === 'cloning' ? '刚刚复刻的音色' : '刚刚设计的音色'
    // Another try after a failed activation finds the voice already listed and does not add it
    // twice.
    if (!findVoice(id)) voices.unshift({ id, type, name, description: '已在 Vemo 中创建并激活' })
    tab = type
    selectedId = id
    renderMinimaxVoices()
    // A failure here goes up to the creation panel, which shows it. The voice stays listed and
    // selected, and the line below is not reached.
    await settings.activate(id)
    tell('新音色已经激活并保存为当前声音。')
  }
  const openVoiceCreate = createVoiceCreation(useCreated, (voiceId) => tell(`新音色还没有激活：${voiceId}`))

  const load = async () => {
    const mine = ++opening
    try {
      const answer = await phone().plugins.VemoVoice.listMinimaxVoices(minimaxAccount())
      // The list was opened again while this request ran, so the later one decides what is shown.
      // The same test guards the error path.
      if (mine !== opening) return
      voices = minimaxVoicesIn(answer)
      notice = ''
      // Opens the tab of the voice in use. If that is not in the list, the type of the first voice
      // decides, and an empty account lands on the designed ones.
      tab = (findVoice(selectedId) ?? voices[0])?.type ?? 'generation'
      tell(
        voices.length
          ? `共读取到 ${voices.length} 个音色，点右侧可以逐个试听。`
          : '当前账号没有返回可用音色，仍可手动填写 Voice ID。',
      )
    } catch (error) {
      if (mine !== opening) return
      notice = '没有载入音色'
      tell((error as Error).message || '读取音色失败，请检查 API Key 和网络。')
    }
    renderMinimaxVoices()
  }

  field('minimax-search').addEventListener('input', renderMinimaxVoices)
  field('minimax-use').addEventListener('click', useSelected)
  for (const kind of ['design', 'clone'] as const) {
    field(`minimax-open-${kind}`).addEventListener('click', () => {
      // Ends a running preview before the creation panel opens with a player of its own.
      stopPreview()
      openVoiceCreate(kind)
    })
  }

  return async () => {
    if (!hasVoicePlugin()) return settings.tell('请在手机 App 中挑选 MiniMax 音色。')
    // A typed key is enough, even unsaved, and so is a stored one; without either, the request is
    // not made.
    if (!minimaxAccount().apiKey && !speechSettings.minimaxConfigured) {
      return settings.tell('先填写 MiniMax API Key，再打开音色列表。')
    }
    // Starts from the id in the form, not from the last selection here, so edits made by hand are
    // followed.
    selectedId = entered('tts-minimax-voice')
    voices = []
    notice = '载入中…'
    field('minimax-search').value = ''
    tell('正在读取当前账号的音色…')
    renderMinimaxVoices()
    // Shown before the loading, so the user sees the notice while waiting.
    showOverlay(OVERLAY, { hidden: stopPreview })
    await load()
  }
}
