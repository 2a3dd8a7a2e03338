import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
// Old web views have no module workers. Loaded here, its code runs beside the reader's.
import 'pdfjs-dist/legacy/build/pdf.worker.mjs'
import type { TextItem } from 'pdfjs-dist/types/src/display/api'
import { unreadable } from './unreadable'

export interface PdfText {
  pageCount: number
  /** What stands on a page, counted from 1. */
  pageText(number: number): Promise<string>
}

/**
 * Many Chinese documents name a standard font and leave it out. Without the table of its encoding their
 * characters are dropped without a word. Each table is a script of its own, loaded when a document asks for it.
 */
const TABLES = import.meta.glob<string>(
  '/node_modules/pdfjs-dist/cmaps/{Adobe-{GB1,CNS1}-UCS2,Uni{GB,CNS}-{UCS2,UTF16}-?,{GB,GBK,GBKp,GBpc}-EUC-?,GBK2K-?,{ETen,ETenms}-B5-?}.bcmap',
  { query: '?url&inline', import: 'default', exhaustive: true },
)

class CMapReaderFactory {
  async fetch({ name }: { name: string }) {
    const load = TABLES[`/node_modules/pdfjs-dist/cmaps/${name}.bcmap`]
    if (!load) throw new Error(`No table for ${name}`)
    const [, base64 = ''] = (await load()).split(',')
    return { cMapData: Uint8Array.from(atob(base64), (sign) => sign.charCodeAt(0)), isCompressed: true }
  }
}

/** Radicals that Unicode does not call the same as the characters they look like. */
const RADICALS =
  '⺠民⻁虎⻄西⻅见⻆角⻉贝⻋车⻑長⻓长⻔门⻘青⻙韦⻚页⻛风⻜飞⻝食⻢马⻣骨⻤鬼⻥鱼⻦鸟⻧卤⻨麦⻩黄⻪黾⻬齐⻮齿⻰龙⼾户'

/** Browsers write radicals into a document in place of the characters that a font draws alike. */
const withoutRadicals = (text: string): string =>
  text.replace(/[\u2e80-\u2fdf]/g, (sign) => {
    const at = RADICALS.indexOf(sign)
    return at < 0 ? sign.normalize('NFKC') : RADICALS[at + 1]!
  })

/** Blanks are items of their own, but for where a line goes on elsewhere, as the fields of a form do. */
const leaps = ({ transform: from, width, hasEOL }: TextItem, { str, transform: to, height }: TextItem): boolean =>
  !hasEOL && str.trim() !== '' && Math.hypot(to[4] - from[4] - width, to[5] - from[5]) > height

/** Lends the document to `read`, and lets go of it whatever happens. */
export const withPdf = async (data: ArrayBuffer, read: (pdf: PdfText) => Promise<string>): Promise<string> => {
  // CVE-2026-16633 concerns the scripting of a viewer; here only text is read, and no script of a document runs.
  const loading = getDocument({ data, isEvalSupported: false, useSystemFonts: true, CMapReaderFactory })
  try {
    const document = await loading.promise.catch(unreadable)
    return await read({
      pageCount: document.numPages,
      async pageText(number) {
        const page = await document.getPage(number).catch(unreadable)
        const { items } = await page.getTextContent().catch(unreadable)
        page.cleanup()
        const texts = items.filter((item) => 'str' in item)
        const text = texts.map((item, at) => {
          const before = texts[at - 1]
          return (before && leaps(before, item) ? ' ' : '') + item.str + (item.hasEOL ? '\n' : '')
        })
        return withoutRadicals(text.join('').trim())
      },
    })
  } finally {
    void loading.destroy()
  }
}
