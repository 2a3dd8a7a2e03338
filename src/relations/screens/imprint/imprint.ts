import { html, render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute, writeClass, writeText } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { hideOverlay, showOverlay } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { type ImprintWish, imprintLevelLabel } from '../../games/imprints/imprint-rules'
import { createCallMode } from '../call-mode'
import { playerFaceHtml } from '../players'
import { createBuilder } from './builder'
import { fingerprintHtml } from './fingerprint'
import markup from './imprint.html?raw'
import { createStage } from './stage'
import { newTable, type Table } from './table'
import { loadImprintHistory } from './traces'
import './imprint.css'

const PAGE = 'imprint-page'
const READING_MS = 760

const SECTIONS = ['intro', 'stage', 'builder', 'past'] as const
type Section = (typeof SECTIONS)[number]

const KINDS: [ImprintWish['kind'], string][] = [
  ['truth', '坦白'],
  ['action', '去做'],
  ['mixed', '交给触碰'],
]

const find = (name: string): HTMLElement => selectElement(`#imprint-${name}`)!

export const createImprintPage = (): { openImprint(inCall?: boolean): void } => {
  addMarkup(markup)
  const wish: ImprintWish = { level: 1, kind: 'mixed' }
  /** One for each role; what was written there waits. */
  const tables = new Map<string, Table>()
  let table = newTable('')
  let shown: Section = 'intro'
  let reading: ReturnType<typeof setTimeout> | undefined

  const builder = createBuilder(() => table)
  const stage = createStage({
    table: () => table,
    wish,
    talk: () => callMode.talk(),
    drawn: () => show('stage'),
    recorded() {
      void loadImprintHistory()
      void pages.refreshSettingsHub()
    },
  })

  const callMode: ReturnType<typeof createCallMode> = createCallMode(
    'imprint',
    { acceptsSpeech: () => shown === 'stage' && stage.imprintAcceptsSpeech(), putSpeech: stage.putSpeechIntoImprint },
    () =>
      writeText(
        'imprint-head-note',
        callMode.talk() ? '通话还在继续，说出的答案会落在这里' : '没有标准答案，也没有输赢',
      ),
  )

  const stopReading = (): void => {
    clearTimeout(reading)
    reading = undefined
    writeClass(find('touch'), 'reading', false)
  }

  const rest = (): void => {
    stopReading()
    stage.stopImprintTimer()
  }

  const show = (section: Section): void => {
    rest()
    shown = section
    for (const name of SECTIONS) writeAttribute(find(name), 'hidden', name === section ? null : '')
    find('page').scrollTop = 0
  }

  const chipHtml = (label: string, isChosen: boolean, choice: Partial<ImprintWish>) => {
    const choose = () => {
      Object.assign(wish, choice)
      drawIntro()
    }
    return html`<button class=${isChosen ? 'on' : ''} aria-pressed=${isChosen} @click=${choose}>${label}</button>`
  }

  const drawIntro = (): void => {
    render(playerFaceHtml('assistant'), find('role-face'))
    render(playerFaceHtml('user'), find('user-face'))
    render(fingerprintHtml(table.roleId), find('touch-print'))
    render(
      [1, 2, 3].map((level) => chipHtml(imprintLevelLabel(level), level === wish.level, { level })),
      find('levels'),
    )
    render(
      KINDS.map(([kind, label]) => chipHtml(label, kind === wish.kind, { kind })),
      find('kinds'),
    )
  }

  const touch = (): void => {
    writeClass(find('touch'), 'reading', true)
    reading ??= setTimeout(stage.drawImprintCard, READING_MS)
  }

  const back = (): boolean => {
    if (shown === 'intro' || shown === 'stage') return false
    show(shown === 'past' && table.card ? 'stage' : 'intro')
    return true
  }

  const hidden = (): void => {
    rest()
    callMode.set(false)
  }

  const closeImprint = (): void => hideOverlay(PAGE)

  /** No role learns what was said at another one's table. */
  const followActiveRole = (): void => {
    const { activeProfileId } = agent().getSettings()
    if (activeProfileId === table.roleId) return
    table = tables.get(activeProfileId) ?? newTable(activeProfileId)
    tables.set(activeProfileId, table)
    stage.draw()
    closeImprint()
  }

  const showImprintHistory = () => show('past')
  const openImprintBuilder = () => {
    show('builder')
    builder.fit()
  }

  const onTap = (name: string, act: () => void): void =>
    find(name).addEventListener('click', (event) => {
      event.preventDefault()
      act()
    })
  onTap('close', closeImprint)
  onTap('touch', touch)
  onTap('history', showImprintHistory)
  onTap('past-back', back)
  onTap('builder-open', openImprintBuilder)
  onTap('builder-back', back)
  phone().events.on('morvik-profile-changed', followActiveRole)

  return {
    openImprint(inCall = false) {
      // It comes to lie above the call, also when it was open beneath it.
      closeImprint()
      followActiveRole()
      drawIntro()
      show(stage.isInTheMiddle() ? 'stage' : 'intro')
      callMode.set(inCall)
      showOverlay(PAGE, { back, hidden })
      stage.fit()
      void builder.loadImprintQuestions()
      void loadImprintHistory()
    },
  }
}
