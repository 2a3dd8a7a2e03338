import { readFileBytes, readTextFile } from '#src/ui/controls/files'
import { framedFile } from '../../text/file-text-rules'
import type { PdfText } from './pdf'
import { unreadable } from './unreadable'

export const MAX_FILE_BYTES = 10_485_760
export const MAX_FILE_CHARS = 80_000
const MAX_PDF_PAGES = 200

/** The whole text or none: a document that was cut would be answered wrongly. */
export const checkedFileText = (text: string): string => {
  const checked = text.replaceAll('\0', '').trim()
  if (!checked) throw new Error('没有读到文字。如果是扫描版 PDF，请先转成文字或发送页面图片。')
  if (checked.length > MAX_FILE_CHARS) throw new Error('文件正文超过 8 万字，请拆分后发送；本次没有截断或发送。')
  return checked
}

const readDocx = async (file: File): Promise<string> => {
  const { extractRawText } = await import('mammoth')
  const { value } = await extractRawText({ arrayBuffer: await readFileBytes(file) }).catch(unreadable)
  return value
}

const readPages = async ({ pageCount, pageText }: PdfText): Promise<string> => {
  if (pageCount > MAX_PDF_PAGES) throw new Error('PDF 超过 200 页，请拆分后发送。')
  const pages: string[] = []
  let length = 0
  for (let number = 1; number <= pageCount; number += 1) {
    const text = await pageText(number)
    if (!text) throw new Error(`PDF 第 ${number} 页没有可读取文字，请先识别扫描页或改发图片。`)
    length += text.length
    if (length > MAX_FILE_CHARS) throw new Error('文件正文超过 8 万字，请拆分后发送。')
    pages.push(`【第 ${number} 页】\n${text}`)
  }
  return pages.join('\n\n')
}

const readPdf = async (file: File): Promise<string> => {
  const { withPdf } = await import('./pdf')
  return withPdf(await readFileBytes(file), readPages)
}

const readText = (file: File): Promise<string> => {
  const kind = file.name.slice(file.name.lastIndexOf('.') + 1).toLowerCase()
  if (['txt', 'md', 'csv', 'json'].includes(kind)) return readTextFile(file)
  if (kind === 'docx') return readDocx(file)
  if (kind === 'pdf') return readPdf(file)
  if (kind === 'doc') throw new Error('旧版 .doc 暂不支持读取，请另存为 .docx、PDF 或 TXT 后发送。')
  throw new Error('支持 TXT、Markdown、CSV、JSON、文字 PDF 和 DOCX。')
}

export const readChatFile = async (file: File): Promise<string> => {
  if (file.size > MAX_FILE_BYTES) throw new Error('请选择 10MB 以内的文件。')
  const text = checkedFileText(await readText(file))
  return framedFile(file.name, text)
}
