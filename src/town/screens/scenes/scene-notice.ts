import { html, render } from 'lit-html'
import { drawOnce, selectElement, writeClass } from '#src/ui/elements'
import { onTalkChanged, userIsOnThePhone } from '#src/ui/talk-state'
import type { CityScene, CitySnapshot, SceneMessage } from '../../types'
import { faceHtml } from '../look/faces'
import { personOf, placeOf } from './views'

/** Long enough to read it; then it leaves what lies below, and the scene stays among the others. */
const SHOWN_MS = 8000

/** Tells at the foot of any page that somebody in the town has begun to speak. */
export const createSceneNotice = (look: (sceneId: string) => void) => {
  document.body.append(
    drawOnce(html`<div class="over-page ct-notice" id="city-scene-notice" aria-live="polite"></div>`),
  )
  const notice = selectElement('#city-scene-notice')!
  let isDue = false
  let hiding: ReturnType<typeof setTimeout> | undefined
  /** It waits until a call is over: it would lie on the buttons that answer it. */
  const follow = () => {
    const isShown = isDue && !userIsOnThePhone()
    writeClass(notice, 'show', isShown)
    clearTimeout(hiding)
    if (isShown) hiding = setTimeout(hide, SHOWN_MS)
  }
  const hide = () => {
    isDue = false
    follow()
  }
  onTalkChanged(follow)

  return {
    hide,
    show(town: CitySnapshot, { id, placeId }: CityScene, { speaker, name, content }: SceneMessage) {
      render(
        html`
          ${faceHtml({ ...personOf(town, speaker), name })}
          <div class="ct-notice-words">
            <p class="small cut">${placeOf(town, placeId).name} · ${name}开口了</p>
            <p class="voice">${content}</p>
            <button class="button slim" @click=${() => look(id)}>看看现场</button>
            <button class="button slim quiet" @click=${hide}>稍后</button>
          </div>
        `,
        notice,
      )
      isDue = true
      follow()
    },
  }
}
