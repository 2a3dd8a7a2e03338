import type { Directory, Encoding, WriteFileResult } from '@capacitor/filesystem'
import { DATA_FOLDER, UTF8 } from '../../platform/folders'
import type { Runtime } from '../runtime'
import { withReadTimeout } from './read-timeout'
import { base64ToBytes, splitBase64Chunks, splitUtf16Chunks, utf8ByteLength } from './text-rules'

const WRITE_CHUNK_CHARS = 256 * 1024
const READ_CHUNK_BYTES = 1024 * 1024
const FETCH_TIMEOUT_MS = 30_000
const CHUNKED_READ_TIMEOUT_MS = 60_000

export interface FileToWrite {
  path: string
  /** Text, or base64 data when there is no encoding. */
  data: string
  directory: Directory
  encoding?: Encoding
  recursive?: boolean
}

const chunksOf = ({ data, encoding }: Pick<FileToWrite, 'data' | 'encoding'>): string[] =>
  (encoding ? splitUtf16Chunks : splitBase64Chunks)(data, WRITE_CHUNK_CHARS)

const isFileMissingError = (error: unknown): boolean => {
  const { code = '', message = '' } = (error ?? {}) as { code?: string; message?: string }
  return /OS-PLUG-FILE-0008|not ?exist|not ?found|no such file|enoent/i.test(`${code} ${message}`)
}

/** Texts of many megabytes in files of the app's data folder. They cross the bridge in pieces. */
export const createTextFiles = (rt: Pick<Runtime, 'phone'>) => {
  let sizeCheckTrusted = true
  const plugin = () => rt.phone.plugins.Filesystem
  const file = (path: string) => ({ path, directory: DATA_FOLDER })

  /** Null when there is no such file. */
  const statSize = async (path: string): Promise<number | null> => {
    try {
      return (await plugin().stat(file(path))).size
    } catch (error) {
      if (isFileMissingError(error)) return null
      throw error
    }
  }

  const fetchText = async (path: string): Promise<string> => {
    const { uri } = await plugin().getUri(file(path))
    const address = `${rt.phone.fileUrl(uri)}?v=${rt.phone.clock.now()}`
    const response = await rt.phone.pageFetch(address, { cache: 'no-store' })
    if (!response.ok) throw new Error(`本地文件读取失败 HTTP ${response.status}`)
    return response.text()
  }

  const readInChunks = async (path: string, bytes: number): Promise<string> => {
    const decoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true })
    let text = ''
    for (let offset = 0; offset < bytes; ) {
      const length = Math.min(READ_CHUNK_BYTES, bytes - offset)
      const { data } = await plugin().readFile({ ...file(path), offset, length })
      const chunk = base64ToBytes(data as string)
      if (!chunk.length) break
      text += decoder.decode(chunk, { stream: true })
      offset += chunk.length
    }
    return text + decoder.decode()
  }

  /** Null when there is no such file. */
  const readFileText = async (path: string): Promise<string | null> => {
    const bytes = await withReadTimeout(rt.phone.clock, statSize(path), FETCH_TIMEOUT_MS, path)
    if (bytes === null) return null
    try {
      const text = await withReadTimeout(rt.phone.clock, fetchText(path), FETCH_TIMEOUT_MS, path)
      if (text || !bytes) return text
    } catch (error) {
      console.warn('[large-store] fetch 读取失败，改用分块读取', path, error)
    }
    return withReadTimeout(rt.phone.clock, readInChunks(path, bytes), CHUNKED_READ_TIMEOUT_MS, path)
  }

  const remove = async (path: string, directory = DATA_FOLDER): Promise<void> => {
    await plugin()
      .deleteFile({ path, directory })
      .catch(() => {})
  }

  /** A file that is left incomplete goes. */
  const append = async (
    { path, directory, encoding }: Omit<FileToWrite, 'data'>,
    chunks: string[],
    sent: (chunk: string) => void = () => {},
  ): Promise<void> => {
    try {
      for (const chunk of chunks) {
        await plugin().appendFile({ path, data: chunk, directory, encoding })
        sent(chunk)
      }
    } catch (error) {
      await remove(path, directory)
      throw error
    }
  }

  /** Answers with the file's address. `sent` sees every piece. */
  const writeChunks = async (
    { path, data, directory, encoding, recursive = true }: FileToWrite,
    sent: (chunk: string) => void = () => {},
  ): Promise<WriteFileResult> => {
    const [first = '', ...rest] = chunksOf({ data, encoding })
    const written = await plugin().writeFile({ path, data: first, directory, encoding, recursive })
    sent(first)
    await append({ path, directory, encoding }, rest, sent)
    return written
  }

  /** Writes a text and makes sure that the file holds it. */
  const writeVerified = async (path: string, text: string): Promise<void> => {
    let expected = 0
    // Counted piece by piece: the whole text would hold up the page.
    await writeChunks({ ...file(path), data: text, encoding: UTF8 }, (chunk) => {
      expected += utf8ByteLength(chunk)
    })
    const actual = await statSize(path)
    if (sizeCheckTrusted && actual === expected) return
    if ((await readFileText(path)) !== text) {
      throw new Error(`本地存储写入校验失败（${path}：期望 ${expected} 字节，实际 ${actual}）`)
    }
    if (actual === expected) return
    sizeCheckTrusted = false
    console.warn('[large-store] stat 字节数与内容不符，之后改为读回校验', { expected, actual })
  }

  return {
    statSize,
    readFileText,
    writeVerified,
    writeChunks,
    appendChunks: (more: FileToWrite) => append(more, chunksOf(more)),
    remove,
    async makeFolder(path: string): Promise<void> {
      await plugin()
        .mkdir({ ...file(path), recursive: true })
        .catch(() => {})
    },
    async rename(from: string, to: string): Promise<void> {
      await plugin().rename({ from, to, directory: DATA_FOLDER, toDirectory: DATA_FOLDER })
    },
  }
}
