/** For what a library finds wrong with a document: it says so in words of its own. */
export const unreadable = (cause: unknown): never => {
  throw new Error('文件读取失败，请检查格式。', { cause })
}
