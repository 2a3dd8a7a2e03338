import { html } from 'lit-html'
import { agent } from '#src/ui/agent'
import { isOverlayShown } from '#src/ui/overlays/overlays'
import { showPassingOverlay } from '#src/ui/overlays/passing-overlay'
import './look-preview.css'

const ID = 'ios-look-preview'

export const showLookPreview = async (image: string, caption: string): Promise<void> => {
  const address = await agent().resolveChatImageUrl(image)
  if (!address || isOverlayShown(ID)) return
  showPassingOverlay(html`
    <div class="dialog look-preview on-dark" id=${ID} role="dialog" aria-modal="true" aria-label=${caption}>
      <button data-close><img src=${address} alt="" /><span class="voice">${caption}</span></button>
    </div>
  `)
}
