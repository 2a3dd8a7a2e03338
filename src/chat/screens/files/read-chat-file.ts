import { readTextFile } from '../../../ui/files'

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
  return (await extractRawText({ arrayBuffer: await file.arrayBuffer() })).value
}

const readPdf = async (file: File): Promise<string> => {
  const { openPdf } = await import('./pdf')
  const pdf = await openPdf(await file.arrayBuffer())
  try {
    if (pdf.pageCount > MAX_PDF_PAGES) throw new Error('PDF 超过 200 页，请拆分后发送。')
    const pages: string[] = []
    let length = 0
    for (let number = 1; number <= pdf.pageCount; number += 1) {
      const text = await pdf.pageText(number)
      if (!text) throw new Error(`PDF 第 ${number} 页没有可读取文字，请先识别扫描页或改发图片。`)
      length += text.length
      if (length > MAX_FILE_CHARS) throw new Error('文件正文超过 8 万字，请拆分后发送。')
      pages.push(`【第 ${number} 页】\n${text}`)
    }
    return pages.join('\n\n')
  } finally {
    pdf.close()
  }
}

const readers: Record<string, (file: File) => Promise<string>> = {
  txt: readTextFile,
  md: readTextFile,
  csv: readTextFile,
  json: readTextFile,
  docx: readDocx,
  pdf: readPdf,
}

/** The text of a document, framed so that the role can tell where it begins and ends. */
export const readChatFile = async (file: File): Promise<string> => {
  if (file.size > MAX_FILE_BYTES) throw new Error('请选择 10MB 以内的文件。')
  const kind = file.name.slice(file.name.lastIndexOf('.') + 1).toLowerCase()
  if (kind === 'doc') throw new Error('旧版 .doc 暂不支持读取，请另存为 .docx、PDF 或 TXT 后发送。')
  const read = readers[kind]
  if (!read) throw new Error('支持 TXT、Markdown、CSV、JSON、文字 PDF 和 DOCX。')
  const text = checkedFileText(await read(file))
  return [`[文件：${file.name}]`, '以下是文件正文：', text, '[文件正文结束]'].join('\n')
}
