import { html, type TemplateResult } from 'lit-html'
import { agent, findRole } from '#src/ui/agent'
import { writeAttribute } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { hideOverlaysAbove, isOverlayShown, type OverlayOptions, showOverlay } from '#src/ui/overlays/overlays'
import { isNativeApp } from '#src/ui/web-view/platform'

export const activeRoleName = (): string | undefined =>
  findRole(agent().getSettings().activeProfileId)?.character.name.trim()

interface Head {
  backId: string
  title: string
  line: TemplateResult
  /** The way to the other of the two pages. */
  other: TemplateResult
}

export const headHtml = ({ backId, title, line, other }: Head) => html`
  <header class="bar">
    <button class="icon-button" type="button" id=${backId} data-close aria-label="返回">${icon('back')}</button>
    <div class="text">
      <h1 class="cut">${title}</h1>
      ${line}
    </div>
    ${other}
  </header>
`

/** The two pages lead to one another: the one that lies below comes back instead of lying there twice. */
export const showPage = (page: HTMLElement, options: OverlayOptions): void => {
  if (isNativeApp()) {
    writeAttribute(page, 'data-life-style', agent().getLifeRoom!(agent().getSettings().activeProfileId).style)
  }
  if (isOverlayShown(page.id)) hideOverlaysAbove(page.id)
  else showOverlay(page.id, options)
}
