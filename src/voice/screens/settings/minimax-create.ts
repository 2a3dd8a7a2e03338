/*
 * Builds the panel that makes a new voice from a description or a recording, and hands back the
 * function that opens it. Either submission clears the former result, sends its request and keeps
 * the answer in created, which the preview, the activation and the closing of the panel share.
 * Activation speaks with the voice once, passes it to onActivated and then clears created. A voice
 * still held there when the panel closes is reported through onLeft instead.
 */
import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute, writeClass, writeText } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { hideOverlay, isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import { cloneProblem, MINIMAX_PREVIEW_LINE } from '../../speech/minimax-voice-rules'
import markup from './minimax-create.html?raw'
import { previewMinimaxVoice } from './minimax-preview'
import { entered, field, minimaxAccount } from './service-fields'

export interface CreatedVoice {
  voiceId: string
  type: 'cloning' | 'generation'
}

/**
 * The element ids are built from these words, as in minimax-tab-clone and #minimax-clone, so the
 * markup has to change with them.
 */
const KINDS = ['design', 'clone'] as const
type Kind = (typeof KINDS)[number]

const OVERLAY = 'ov-minimax-create'

const tell = (text: string) => writeText('minimax-create-status', text)

/**
 * Answers the bare base64 of the file: the reader gives a data URL, and what stands up to its
 * first comma is cut off, so "data:audio/mpeg;base64,AAAA" becomes "AAAA". A result without a
 * comma is rejected.
 */
const readBase64 = (file: File): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onerror = () => reject(new Error('读取音频失败，请重新选择'))
    reader.onload = () => {
      const dataUrl = String(reader.result)
      if (dataUrl.includes(',')) resolve(dataUrl.slice(dataUrl.indexOf(',') + 1))
      else reject(new Error('无法读取这个音频文件'))
    }
    reader.readAsDataURL(file)
  })

/** Every one of these calls is billed: its button takes no second tap meanwhile. */
const whileBusy = async (id: string, busyText: string, failure: string, work: () => Promise<void>): Promise<void> => {
  const button = field(id)
  const ownText = button.textContent
  button.disabled = true
  button.textContent = busyText
  // A failure ends here as a status text and is not passed on, so the button always comes back,
  // and the caller goes on as if the work had ended normally.
  await work().catch((error) => tell(error.message || failure))
  button.disabled = false
  button.textContent = ownText
}

const showKind = (shown: Kind): void => {
  for (const kind of KINDS) {
    writeClass(field(`minimax-tab-${kind}`), 'on', kind === shown)
    writeAttribute(field(`minimax-tab-${kind}`), 'aria-selected', String(kind === shown))
    selectElement(`#minimax-${kind}`)!.hidden = kind !== shown
  }
  // An id the user has typed is kept. An empty field gets one from the clock in base 36: a reading
  // of 1000000 gives VemoVoicelfls.
  if (shown === 'clone') field('minimax-clone-id').value ||= `VemoVoice${phone().clock.now().toString(36)}`
}

/** A new voice, from a description or from a recording; answers the way to open it. */
export const createVoiceCreation = (
  onActivated: (voice: CreatedVoice) => Promise<void>,
  /** A voice that was paid for is left behind: no list has it until it is activated. */
  onLeft: (voiceId: string) => void,
): ((kind: Kind) => void) => {
  addMarkup(markup)
  const result = selectElement('#minimax-result')!
  const player = selectElement<HTMLAudioElement>('#minimax-result-audio')!
  // The voice that is made but not yet activated; null when there is none to lose.
  let created: CreatedVoice | null = null

  const showCreated = (voice: CreatedVoice | null, audioUrl = '') => {
    created = voice
    result.hidden = !voice
    field('minimax-activate').disabled = !voice
    writeText('minimax-result-id', voice?.voiceId ?? '')
    player.hidden = !audioUrl
    writeAttribute(player, 'src', audioUrl || null)
    // Loading again resets the element, which also stops what it was playing for the former voice.
    player.load()
    if (!voice) return
    // The panel may have been closed while the request ran. Its hidden callback found nothing to
    // report then, so the voice is reported here, and nothing is scrolled to or played.
    if (!isOverlayShown(OVERLAY)) return onLeft(voice.voiceId)
    selectElement(`#${OVERLAY}`)!.scrollTop = result.offsetTop
    // The browser may refuse to start sound by itself; the player stays on screen, so the refusal
    // is ignored.
    if (audioUrl) player.play().catch(() => {})
  }
  const resetVoiceCreate = (status = '') => {
    showCreated(null)
    tell(status)
  }

  const submitVoiceDesign = async () => {
    const prompt = entered('minimax-design-prompt')
    const previewText = entered('minimax-design-line')
    if (!prompt) return tell('先描述一下想要的声音。')
    if (!previewText) return tell('请填写试听台词。')
    // The former voice is dropped before the request, so it cannot be activated while its
    // successor is being made. If the request fails, it does not come back.
    resetVoiceCreate('MiniMax 正在根据描述生成新音色，请稍等…')
    await whileBusy('minimax-design-submit', '正在设计音色…', '音色设计失败，请稍后重试。', async () => {
      // The account is read from the fields as they stand now, so a key that is typed but not
      // saved yet is used too.
      const wish = { ...minimaxAccount(), prompt, previewText, voiceId: entered('minimax-design-id') }
      const { voiceId, audioDataUrl } = await phone().plugins.VemoVoice.designMinimaxVoice(wish)
      tell('设计完成。满意的话点「使用并激活」，Vemo 会回填并正式合成一次。')
      showCreated({ voiceId, type: 'generation' }, audioDataUrl)
    })
  }

  const submitVoiceClone = async () => {
    const file = field('minimax-clone-file').files?.[0]
    const typedId = entered('minimax-clone-id')
    const problem = cloneProblem(file, typedId, field('minimax-clone-consent').checked)
    if (problem || !file) return tell(problem)
    resetVoiceCreate('正在读取音频并安全上传给 MiniMax，请不要关闭页面…')
    await whileBusy('minimax-clone-submit', '正在上传并复刻…', '声音复刻失败，请检查音频和账号认证状态。', async () => {
      const audioBase64 = await readBase64(file)
      tell('音频已读取，MiniMax 正在复刻声音…')
      const { voiceId, previewUrl } = await phone().plugins.VemoVoice.cloneMinimaxVoice({
        ...minimaxAccount(),
        fileName: file.name,
        audioBase64,
        voiceId: typedId,
        previewText: entered('minimax-clone-line'),
        modelId: entered('tts-minimax-model') || 'speech-2.8-hd',
        needNoiseReduction: field('minimax-clone-noise').checked,
        needVolumeNormalization: field('minimax-clone-volume').checked,
      })
      tell('复刻完成。满意的话点「使用并激活」，7 天内正式使用后会永久保留。')
      // The id in the answer goes before the typed one, which fills in when the answer has none.
      showCreated({ voiceId: voiceId || typedId, type: 'cloning' }, previewUrl)
    })
  }

  const activateCreatedVoice = async () => {
    const voice = created
    if (!voice) return
    // The role is noted before the long wait, to be compared with the active one afterwards.
    const roleId = agent().getSettings().activeProfileId
    player.pause()
    tell('正在用新音色正式合成一次；完成后会自动回填 Voice ID。')
    await whileBusy('minimax-activate', '正在激活…', '新音色激活失败，请稍后重试。', async () => {
      // MiniMax keeps a new voice only once it has really spoken.
      await previewMinimaxVoice(voice.voiceId, 'speech-2.8-hd')
      // If the user has changed roles meanwhile, the voice is not given to the wrong one. It stays
      // in created, so it can be activated later or is reported on closing.
      if (roleId !== agent().getSettings().activeProfileId) return
      await onActivated(voice)
      // Must come before the overlay is hidden, or the hidden callback would report the activated
      // voice as left behind.
      created = null
      hideOverlay(OVERLAY)
    })
    // whileBusy has just enabled the button again. It stays so after a failure, for another try,
    // and is locked once the voice has been handed over.
    field('minimax-activate').disabled = !created
  }

  field('minimax-design-line').value = MINIMAX_PREVIEW_LINE
  for (const kind of KINDS) field(`minimax-tab-${kind}`).addEventListener('click', () => showKind(kind))
  field('minimax-design-submit').addEventListener('click', submitVoiceDesign)
  const file = field('minimax-clone-file')
  const pickText = selectElement('#minimax-clone-pick .cut')!
  field('minimax-clone-pick').addEventListener('click', () => file.click())
  file.addEventListener('change', () => {
    // The name falls back to the prompt when the selection is emptied.
    pickText.textContent = file.files?.[0]?.name ?? '选择音频'
  })
  field('minimax-clone-submit').addEventListener('click', submitVoiceClone)
  field('minimax-activate').addEventListener('click', activateCreatedVoice)

  return (kind) => {
    // Each opening starts without a result, so a voice reported at the last closing is not
    // reported again.
    resetVoiceCreate()
    showKind(kind)
    showOverlay(OVERLAY, {
      hidden() {
        player.pause()
        if (created) onLeft(created.voiceId)
      },
    })
  }
}
