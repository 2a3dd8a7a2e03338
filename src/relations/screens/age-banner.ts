import { refusesDesire } from '#src/relations/desire/desire-rules'
import { answeredMinor, answeredOfAge, isKept, isOpenDoubt, toldOwnWords } from '#src/relations/minors/child-hint-rules'
import { quoted } from '#src/relations/minors/closed-door-rules'
import { isAgeUnclear } from '#src/relations/minors/minor-rules'
import type { Settings, SettingsPatch } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { tellIfClosed } from '#src/ui/closed-door'
import { selectElement, writeAttribute, writeText } from '#src/ui/elements'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { isCallActive, onTalkChanged } from '#src/ui/talk-state'

interface Strip {
  text: string
  quiet: [label: string, press: () => Promise<unknown>]
  plain: [label: string, press: () => Promise<unknown>]
}

const save = (patch: (settings: Settings) => SettingsPatch) => () => agent().saveSettings(patch(agent().getSettings()))

/** An age that a role has noted holds whatever he answers: he is led to the note. */
const sayOfAge = async () => {
  await save(answeredOfAge)()
  await tellIfClosed(agent().getSettings().activeProfileId, '还有一处要改')
}

/** The answer goes into the card, by which the role's own model plays it. */
const stripForRole = (settings: Settings): Strip | undefined => {
  const { activeProfileId, character } = settings
  if (refusesDesire(settings) || !isAgeUnclear(character)) return undefined
  const withAge = (age: string) => ({ prompt: `年龄：${age}\n${character.prompt}` })
  const grown = withAge('18 岁以上')
  // Nobody is asked where that would open nothing.
  if (agent().minorSign(activeProfileId, grown)) return undefined
  const write = (patch: typeof grown) => async () => {
    // While one role is being made or deleted, the next is active already: this is not its card.
    if (agent().getSettings().activeProfileId !== activeProfileId) return
    await agent().saveSettings({ character: patch })
    showToast('已写在 TA 的人设开头')
  }
  return {
    text: '照人设，TA 满 18 岁了吗？',
    quiet: ['还没有', write(withAge('未成年'))],
    plain: ['满了', write(grown)],
  }
}

/** What is to be asked or told of the user; news waits for the end of a call, where nobody would see it. */
const stripForUser = (settings: Settings): Strip | undefined => {
  const hint = settings.childHint
  if (!hint) return undefined
  const isNews = hint.isPlain && isKept(settings, hint.words)
  if (isNews ? isCallActive() : !isOpenDoubt(hint)) return undefined
  // Judging is dear, so it comes last.
  const sign = agent().minorSign(settings.activeProfileId)
  const words = quoted(hint.words)
  if (isNews && sign?.isOwn) {
    return {
      text: `你说过${words}，所以 TA 把你当作未成年。`,
      quiet: ['去看看', () => pages.openSharedMemory()],
      plain: ['知道了', save(toldOwnWords)],
    }
  }
  if (isNews || sign?.place !== 'chat') return undefined
  return {
    text: `${sign.isNoted ? '有角色记着' : '你说过'}${words}。你满 18 岁了吗？`,
    quiet: ['还没有', save(answeredMinor)],
    plain: ['满了', sayOfAge],
  }
}

/** Above the chat the user is asked what only he can know, and told what the app has heard. */
export const startAgeBanner = (): void => {
  let strip: Strip | undefined
  const draw = () => {
    const settings = agent().getSettings()
    strip = stripForUser(settings) ?? stripForRole(settings)
    if (strip) {
      writeText('age-banner-text', strip.text)
      writeText('age-banner-quiet', strip.quiet[0])
      writeText('age-banner-plain', strip.plain[0])
    }
    writeAttribute(selectElement('#age-banner')!, 'hidden', strip ? null : '')
  }
  for (const name of ['quiet', 'plain'] as const)
    selectElement(`#age-banner-${name}`)!.addEventListener('click', () => strip && attempt(strip[name][1], '保存失败'))
  phone().events.on('morvik-settings-changed', draw)
  phone().events.on('morvik-profile-changed', draw)
  onTalkChanged(draw)
  draw()
}
