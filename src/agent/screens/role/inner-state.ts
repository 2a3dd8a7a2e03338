import { nothing, render } from 'lit-html'
import type { EmbodiedIntent } from '#src/relations/types'
import type { Character } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { closedNoteHtml } from '#src/ui/closed-door'
import { selectElement, writeAttribute, writeText } from '#src/ui/elements'

const INTENTS: Record<EmbodiedIntent, string> = {
  rest: '需要放慢一点',
  comfort: '想被安抚',
  explore: '有些好奇',
  close: '想靠近',
  tease: '有一点被点燃',
  steady: '平稳',
  solo_candidate: '独处倾向正在形成',
}

const summary = (): string => {
  const { intent, senses } = agent().getEmbodiedSnapshot()
  const traces = senses.length ? `；仍有${senses.map(({ label }) => label).join('、')}的余韵` : ''
  return `当前只读状态：${INTENTS[intent]}${traces}。`
}

type Switches = Pick<Character, 'embodiedEnabled' | 'soloEnabled'>

export interface InnerState {
  fill(switches: Switches): void
  read(): Switches
  /** For minors there is nothing here to switch; the persona may still be at its writing. */
  suit(roleId: string, persona: Pick<Character, 'name' | 'prompt'>): void
}

/** The part of the role's form about what the role feels by itself. */
export const createInnerState = (): InnerState => {
  const embodied = selectElement<HTMLInputElement>('#cfg-embodied-toggle')!
  const solo = selectElement<HTMLInputElement>('#cfg-solo-toggle')!
  return {
    fill({ embodiedEnabled, soloEnabled }) {
      embodied.checked = embodiedEnabled
      solo.checked = soloEnabled
      writeText('cfg-embodied-summary', summary())
    },
    read: () => ({ embodiedEnabled: embodied.checked, soloEnabled: solo.checked }),
    suit(roleId, persona) {
      const sign = agent().minorSign(roleId, persona)
      writeAttribute(selectElement('#cfg-embodied')!, 'hidden', sign ? '' : null)
      const note = { about: '欲望与感官余韵：', sign, here: 'persona' } as const
      render(sign ? closedNoteHtml(roleId, note) : nothing, selectElement('#cfg-embodied-closed')!)
    },
  }
}
