/*
 * Runs voice messages through a whole simulated app on an Android phone. Roles get their voices at
 * the start, a scripted model asks for voice messages or posts, and the tests compare what is
 * stored with the voice ids the plugin was asked to generate with. Speech settings are shared by
 * the whole module, so they are put back after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { startWithMoments } from '#dev/phone/apps/test-moments'
import { createRolePlay } from '#dev/services/model/play/role-play'
import { setPhone } from '#src/ui/phone'
import { localStore } from '#src/ui/stored/local-store'
import type { RoleVoice } from '../../types'
import { speechSettings, startRoleVoice } from './speech-settings'
import { voiceMessageController } from './voice-messages'

const untouched = { ...speechSettings }
afterEach(() => {
  Object.assign(speechSettings, untouched)
  localStore.removeItem('tarsk_tts_source')
  vi.unstubAllGlobals()
})

const minimax = (minimaxVoiceId: string): RoleVoice => ({ source: 'minimax', minimaxVoiceId, elevenVoiceId: '' })

/**
 * A role given no voice has never chosen one, which is what the last test needs. The plugin starts
 * out with the voice 'older', so a test can tell whether a role's own voice replaced it.
 */
const startWithVoices = async (lin?: RoleVoice, su?: RoleVoice) => {
  const app = await startWithMoments({
    platform: 'android',
    settings: { voiceMessages: { enabled: true }, tools: { send_voice_message: 'deny' } },
    lin: { voice: lin },
    su: { voice: su },
  })
  const { rt, phone } = app
  // Has to come before `startRoleVoice`, which reaches the plugin through the page's phone and the
  // roles through `window`.
  setPhone(phone)
  vi.stubGlobal('window', { MorvikAgent: { getSettings: rt.records.getSettings, saveSettings: rt.saveSettings } })
  const config = { apiKey: 'key', voiceId: 'older', modelId: 'speech-02-hd', region: 'global' as const }
  await phone.finish(phone.plugins.VemoVoice.saveMinimaxConfig(config))
  // Loads what the plugin has configured, lets the active role take over an older voice if it has
  // none, and then pushes that role's voice to the plugin.
  await phone.finish(startRoleVoice())
  rt.controllers.registerVoiceMessageController(voiceMessageController)
  const voicesHeard = () =>
    phone.native.calls.filter(({ method }) => /^generate/.test(method)).map(({ options }) => options.voiceId)
  return { ...app, voicesHeard }
}

test('a voice message reaches the chat from a turn, from the router and when a role writes first', async () => {
  const { rt, phone, model, voicesHeard } = await startWithVoices(minimax('lin'))
  const ways = [
    () => rt.turns.chatStream({ message: '说句话' }),
    () => rt.request('/chat', { method: 'POST', body: JSON.stringify({ message: '说句话' }) }),
    () => rt.proactive.proactiveReply({ instruction: '说句话' }),
  ]
  for (const way of ways) {
    // The model first calls the tool and then writes its text; both end up in one message.
    model.answers.push({ toolCalls: [{ name: 'send_voice_message', arguments: { text: '晚安' } }] }, { text: '睡吧' })
    await phone.finish<unknown>(way())
    // The clip is stored under something other than a data URL, so the message does not carry the
    // sound itself.
    expect(rt.records.db().messages.at(-1)).toMatchObject({
      content: '晚安\n\n睡吧',
      voiceMessages: [{ transcript: '晚安', duration: 0.4, audioDataUrl: expect.not.stringMatching(/^data:/) }],
    })
  }
  expect([voicesHeard(), phone.dialogTexts]).toEqual([['lin', 'lin', 'lin'], []])
  expect(model.asked.at(-1)?.system).toContain('别否认发过')
})

test('English needs its translation, and a clip has to be sound', async () => {
  const { use, phone } = await startWithVoices(minimax('lin'))
  const send = (text: string) => phone.finish(use('lin', 'send_voice_message', { text }))
  await expect(send(' ')).rejects.toThrow('语音条内容不能为空')
  await expect(send('Good night')).rejects.toThrow('chineseTranslation')
  // Text that already contains Chinese is accepted without a translation, unlike the purely
  // English one above.
  expect(await send('good 晚安')).toMatchObject({ sent: true })
  // An ordinary web address in place of the sound is refused.
  phone.native.answer('VemoVoice', 'generateMinimaxVoiceMessage', () => ({ audioDataUrl: 'https://a.test/a.mp3' }))
  await expect(send('晚安')).rejects.toThrow('没有生成可播放的语音')
})

test('a role posts and comments in its own voice, and the plugin keeps the active one', async () => {
  const { rt, phone, model, use, settled, voicesHeard } = await startWithVoices(minimax('lin'), minimax('su'))
  // Only lin answers the post, with a spoken comment; everybody else passes.
  model.usual = (question) => ({ text: question.model === 'lin' ? '[语音] 听到了' : 'PASS' })
  const { momentId } = await phone.finish(use('su', 'post_moment', { content: '晚风很好', asVoice: true }))
  const { voice, comments } = await phone.finish(settled({ id: momentId }))
  for (const clip of [voice, comments[0]?.voice]) expect(clip?.dataUrl).toMatch(/^data:audio\/wav/)
  // The post is generated with su's voice and the comment with lin's.
  expect(voicesHeard()).toEqual(['su', 'lin'])
  const kept = await phone.finish(phone.plugins.VemoVoice.getMinimaxConfig())
  // Speaking as su has not changed the voice the plugin keeps, which is still that of lin, the
  // active role.
  expect(kept).toEqual({ configured: true, voiceId: 'lin', modelId: 'speech-02-hd', region: 'global' })

  model.usual = createRolePlay()
  await phone.finish(rt.turns.chatStream({ message: '发一条语音朋友圈吧' }))
  // One spoken post comes from su above and the second from this chat turn.
  expect(rt.records.db().moments.filter((moment) => moment.voice)).toHaveLength(2)
})

// 'abc' is no known source and becomes 'system', for which the voice message tool is not offered.
// The MiniMax voice id is taken over in both rows, because that service is configured.
test.each([
  ['minimax', 'minimax', true],
  ['abc', 'system', false],
])('a role that has never chosen takes over the older choice %j', async (older, source, canSend) => {
  // Must be stored before the start, since that is when the older choice is read.
  localStore.setItem('tarsk_tts_source', older)
  const { rt } = await startWithVoices()
  expect(rt.records.settings().character.voice).toEqual({ source, minimaxVoiceId: 'older', elevenVoiceId: '' })
  const tools = rt.toolList.listLocalTools({ roleId: 'lin', conversationId: '' })
  expect(tools.some(({ name }) => name === 'send_voice_message')).toBe(canSend)
})
