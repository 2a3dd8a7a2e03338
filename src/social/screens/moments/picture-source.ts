import { nothing } from 'lit-html'
import { AsyncDirective, directive } from 'lit-html/async-directive.js'
import { isMediaPath } from '#src/runtime/storage/media/media-rules'
import { base64ToBytes } from '#src/runtime/storage/text-rules'
import { agent } from '#src/ui/agent'

/** No drawings: under an address of ours, the scripts in one would run as ours if it were opened by itself. */
const PHOTOGRAPH = /^data:(image\/(?:jpeg|png|webp))(?:;[^,]*)?;base64,/

const blobAddressOf = (source: string): string | undefined => {
  const [head, type] = PHOTOGRAPH.exec(source) ?? []
  if (!head) return undefined
  try {
    return URL.createObjectURL(new Blob([base64ToBytes(source.slice(head.length))], { type }))
  } catch {
    return undefined
  }
}

/**
 * The `src` of a stored photograph. A web view reads a data URL at once and slowly, holding up the page for each;
 * a blob it reads on the side. The blob goes when the picture leaves the page. In the phone apps most photographs
 * are files, whose addresses the phone knows.
 */
export const pictureSource = directive(
  class extends AsyncDirective {
    private source = ''
    private address: string | undefined

    render(source: string) {
      if (source !== this.source) {
        this.disconnected()
        this.source = source
        this.address = blobAddressOf(source)
        if (isMediaPath(source)) void this.findFile(source)
      }
      return this.address ?? (isMediaPath(source) ? nothing : source)
    }

    private async findFile(source: string) {
      const address = await agent().resolveChatImageUrl(source)
      if (!address || source !== this.source) return
      this.address = address
      this.setValue(address)
    }

    protected override disconnected() {
      if (this.address) URL.revokeObjectURL(this.address)
      this.source = ''
    }
  },
)
