import { html, nothing, type TemplateResult } from 'lit-html'
import { agent } from '#src/ui/agent'
import { closedNoteHtml } from '#src/ui/closed-door'
import { pages } from '#src/ui/pages'
import type { Baby } from '../../types'
import './baby.css'

export const BABY_ORIGIN_WORDS: Record<Baby['origin'], string> = {
  family: '家人带来',
  adoption: '领养',
  incubation: '一起孕育',
  world_setting: '世界设定',
}

/** What is settled before a baby comes. */
export interface BirthChoice {
  /** Empty until somebody is chosen. */
  coParentCharacterId: string
  origin: Baby['origin']
}

export const newBirthChoice = (): BirthChoice => ({ coParentCharacterId: '', origin: 'family' })

/** Until somebody is chosen it may be anybody. */
const parentsFor = ({ coParentCharacterId }: BirthChoice): string[] =>
  coParentCharacterId
    ? [coParentCharacterId]
    : agent()
        .getSettings()
        .profiles.map(({ id }) => id)

/** Nobody has a child with a minor; a little one may still come to live with them. */
const isOpenTo = (choice: BirthChoice, origin: string): boolean =>
  origin !== 'incubation' || parentsFor(choice).some((id) => !agent().isWithMinor(id))

export const chooseCoParent = (choice: BirthChoice, roleId: string): void => {
  choice.coParentCharacterId = roleId
  if (!isOpenTo(choice, choice.origin)) choice.origin = 'family'
}

export const originsHtml = (choice: BirthChoice, draw: () => void): TemplateResult => {
  const origins = Object.entries(BABY_ORIGIN_WORDS) as [Baby['origin'], string][]
  const choose = (origin: Baby['origin']) => {
    choice.origin = origin
    draw()
  }
  return html`
    <div class="segment baby-origins">
      ${origins
        .filter(([origin]) => isOpenTo(choice, origin))
        .map(
          ([origin, words]) => html`
            <button
              type="button"
              class=${origin === choice.origin ? 'on' : ''}
              aria-pressed=${origin === choice.origin}
              @click=${() => choose(origin)}
            >${words}</button>
          `,
        )}
    </div>
    ${isOpenTo(choice, 'incubation') ? nothing : closedNoteHtml(parentsFor(choice)[0] ?? '', { about: '没有「一起孕育」：' })}
  `
}

/** The form's one field holds the name. */
export const welcomeBaby = async (choice: BirthChoice, form: HTMLFormElement): Promise<Baby> => {
  const baby = await agent().createBabyProfile({ ...choice, name: String(new FormData(form).get('name') ?? '') })
  pages.refreshVemoHome()
  return baby
}
