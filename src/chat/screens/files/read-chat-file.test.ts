import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { checkedFileText, MAX_FILE_BYTES, MAX_FILE_CHARS, readChatFile } from './read-chat-file'

const pdf = (...pages: string[]): string => {
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Kids[${pages.map((_, at) => `${4 + 2 * at} 0 R`).join(' ')}]/Count ${pages.length}>>`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
    ...pages.flatMap((text, at) => {
      const stream = `BT /F1 12 Tf 20 100 Td (${text}) Tj ET`
      return [
        `<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents ${5 + 2 * at} 0 R/Resources<</Font<</F1 3 0 R>>>>>>`,
        `<</Length ${stream.length}>>stream\n${stream}\nendstream`,
      ]
    }),
  ]
  return `%PDF-1.4\n${objects.map((object, at) => `${at + 1} 0 obj${object}\nendobj`).join('\n')}\ntrailer<</Root 1 0 R>>`
}

test.each([
  ['a.TXT', '\0 雨停了 ', '雨停了'],
  ['gbk.txt', new Uint8Array([0xd3, 0xea]), '雨'],
  ['notepad.txt', Buffer.from('\ufeff雨 rain', 'utf16le'), '雨 rain'],
  ['a.pdf', pdf('rain', 'sun'), '【第 1 页】\nrain\n\n【第 2 页】\nsun'],
  // By a browser: each character apart, radicals among them, and 右 before 左.
  ['printed.pdf', readFileSync('e2e/files/printed.pdf'), '【第 1 页】\n一行长长的字，one by one.\n右 左'],
  ['largest.txt', '.'.padEnd(MAX_FILE_BYTES), '.'],
])('%s', async (name, content, text) => {
  expect(await readChatFile(new File([content], name))).toBe(
    `[文件：${name}]\n以下是文件正文：\n${text}\n[文件正文结束]`,
  )
})

test.each([
  ['a.doc', 'x', '另存为 .docx'],
  ['a.constructor', 'x', '支持 TXT'],
  ['letter.docx', 'x', '文件读取失败，请检查格式。'],
  ['letter.pdf', 'x', '文件读取失败，请检查格式。'],
  ['scan.pdf', pdf('rain', 'sun', ''), 'PDF 第 3 页没有可读取文字'],
  ['book.pdf', pdf(...Array(201).fill('rain')), '超过 200 页'],
  ['large.txt', '.'.padEnd(MAX_FILE_BYTES + 1), '10MB 以内'],
  ['a.txt', ' \0 ', '没有读到文字'],
  ['long.txt', 'a'.repeat(MAX_FILE_CHARS + 1), '超过 8 万字'],
])('%s is refused', async (name, content, reason) => {
  await expect(readChatFile(new File([content], name))).rejects.toThrow(reason)
})

test('a text may be exactly as long as allowed', () => {
  expect(checkedFileText('a'.repeat(MAX_FILE_CHARS))).toHaveLength(MAX_FILE_CHARS)
})
