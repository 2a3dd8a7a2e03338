import type { Directory, Encoding, WriteFileResult } from '@capacitor/filesystem'
import { DATA_FOLDER, UTF8 } from '#src/platform/folders'
import type { Runtime } from '../runtime'
import { withReadTimeout } from './read-timeout'
import { takeGently } from './take-gently'
import { base64ToBytes, splitBase64Chunks, splitUtf16Chunks, utf8ByteLength } from './text-rules'

const WRITE_CHUNK_CHARS = 256 * 1024
const READ_CHUNK_BYTES = 1024 * 1024
/** Fetched files come by the megabyte, and to decode one takes a slow phone long. */
const DECODED_AT_ONCE = 64 * 1024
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

const chunksOf = ({ data, encoding }: FileToWrite): string[] =>
  (encoding ? splitUtf16Chunks : splitBase64Chunks)(data, WRITE_CHUNK_CHARS)

const isFileMissingError = (error: unknown): boolean => {
  const { code = '', message = '' } = (error ?? {}) as { code?: string; message?: string }
  return /OS-PLUG-FILE-0008|not ?exist|not ?found|no such file|enoent/i.test(`${code} ${message}`)
}

const inChunks = (text: string): string[] =>
  text.length > WRITE_CHUNK_CHARS ? splitUtf16Chunks(text, WRITE_CHUNK_CHARS) : [text]

/** The same text, in pieces that the bridge can carry. Cutting copies a text, so small ones are only joined. */
function* bridgeChunks(text: Iterable<string>): Iterable<string> {
  let waiting = ''
  for (const piece of text) {
    if (waiting && waiting.length + piece.length > WRITE_CHUNK_CHARS) {
      yield* inChunks(waiting)
      waiting = ''
    }
    waiting += piece
  }
  yield* inChunks(waiting)
}

function* smallPieces(bytes: Uint8Array): Iterable<Uint8Array> {
  for (let at = 0; at < bytes.length; at += DECODED_AT_ONCE) yield bytes.subarray(at, at + DECODED_AT_ONCE)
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

  const fetchFile = async (path: string): Promise<Response> => {
    const { uri } = await plugin().getUri(file(path))
    const address = `${rt.phone.fileUrl(uri)}?v=${rt.phone.clock.now()}`
    const response = await rt.phone.pageFetch(address, { cache: 'no-store' })
    if (!response.ok) throw new Error(`本地文件读取失败 HTTP ${response.status}`)
    return response
  }
  const fetchText = async (path: string): Promise<string> => (await fetchFile(path)).text()

  /** Hands over a file's text piece by piece; fails unless that was all of it. */
  const streamText = async (path: string, take: (piece: string) => void): Promise<void> => {
    const bytes = await statSize(path)
    const reader = (await fetchFile(path)).body!.getReader()
    const decoder = new TextDecoder()
    let read = 0
    for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
      read += chunk.value.length
      await takeGently(rt, smallPieces(chunk.value), (bytes) => take(decoder.decode(bytes, { stream: true })))
    }
    if (read !== bytes) throw new Error(`本地文件没有读完（${path}：${read}/${bytes}）`)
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
  const append = async ({ path, directory, encoding }: Omit<FileToWrite, 'data'>, chunks: string[]): Promise<void> => {
    try {
      for (const data of chunks) await plugin().appendFile({ path, data, directory, encoding })
    } catch (error) {
      await remove(path, directory)
      throw error
    }
  }

  /** Answers with the file's address. */
  const writeChunks = async (given: FileToWrite): Promise<WriteFileResult> => {
    const { path, directory, encoding, recursive = true } = given
    const [first = '', ...rest] = chunksOf(given)
    const written = await plugin().writeFile({ path, data: first, directory, encoding, recursive })
    await append(given, rest)
    return written
  }

  const holds = async (path: string, text: Iterable<string>): Promise<boolean> => {
    const stored = (await readFileText(path)) ?? ''
    let at = 0
    for (const piece of text) {
      if (!stored.startsWith(piece, at)) return false
      at += piece.length
    }
    return at === stored.length
  }

  /** Writes a text and makes sure that the file holds it. The text is gone through piece by piece, perhaps twice. */
  const writeVerified = async (path: string, text: Iterable<string>): Promise<void> => {
    let expected = 0
    let write: 'writeFile' | 'appendFile' = 'writeFile'
    try {
      for (const data of bridgeChunks(text)) {
        await plugin()[write]({ ...file(path), data, encoding: UTF8, recursive: true })
        write = 'appendFile'
        expected += utf8ByteLength(data)
      }
    } catch (error) {
      await remove(path)
      throw error
    }
    const actual = await statSize(path)
    if (sizeCheckTrusted && actual === expected) return
    if (!(await holds(path, text))) {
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
    /** The same for every file in the folder, but for those that are still being written. */
    async streamFolder(path: string, take: (piece: string) => void): Promise<void> {
      const { files } = await plugin().readdir(file(path))
      for (const { name } of files) if (!name.endsWith('.tmp')) await streamText(`${path}/${name}`, take)
    },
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
