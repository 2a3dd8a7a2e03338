/** A document in a message, framed so that the role can tell where it begins and ends. */
export const framedFile = (name: string, text: string): string =>
  [`[文件：${name}]`, '以下是文件正文：', text, '[文件正文结束]'].join('\n')

const FRAMED = /\n以下是文件正文：\n([\s\S]*?)\n\[文件正文结束\]/g
const SHORT = 400

/** A message as it is drawn: a long document would bury the chat under thousands of bubbles. */
export const withoutLongFiles = (text: string): string =>
  text.replace(FRAMED, (whole, body: string) => (body.length > SHORT ? `\n（正文 ${body.length} 字）` : whole))

/**
 * What the user has written himself. A document may hold the marks, too, so the last one counts; and whoever types on
 * after it may have rubbed that one out.
 */
export const withoutFiles = (text: string): string => text.replace(/\[文件：(?:[\s\S]*\[文件正文结束\]|[\s\S]*)/, '')
