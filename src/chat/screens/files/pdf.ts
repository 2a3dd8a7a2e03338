import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
// Old web views have no module workers. Loaded here, its code runs beside the reader's.
import 'pdfjs-dist/legacy/build/pdf.worker.mjs'

export interface PdfText {
  pageCount: number
  /** What stands on a page, counted from 1. */
  pageText(number: number): Promise<string>
  close(): void
}

export const openPdf = async (data: ArrayBuffer): Promise<PdfText> => {
  const loading = getDocument({ data, isEvalSupported: false, useSystemFonts: true })
  const document = await loading.promise
  return {
    pageCount: document.numPages,
    async pageText(number) {
      const page = await document.getPage(number)
      const { items } = await page.getTextContent()
      page.cleanup()
      return items
        .map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : ' ') : ''))
        .join('')
        .trim()
    },
    close: () => void loading.destroy(),
  }
}
