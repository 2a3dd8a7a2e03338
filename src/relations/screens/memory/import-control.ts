import { agent } from '#src/ui/agent'
import { onFileChosen, readTextFile } from '#src/ui/controls/files'
import { selectElement, writeAttribute, writeText } from '#src/ui/elements'
import { isAndroid } from '#src/ui/web-view/platform'
import type { ImportProgress, MemoryImportResult } from '../../types'

const MEMORY_IMPORT_MAX_BYTES = 50 * 1024 * 1024
/** Where only the beginning of a file is read. */
const SMALL_FILE_BYTES = 512 * 1024

const reportOf = ({ added, extracted, noRoom, condensed, truncated }: MemoryImportResult, roleLeft: boolean): string =>
  [
    `整理完成：提炼出 ${extracted} 条，新增 ${added} 条（重复的自动跳过），`,
    isAndroid() || roleLeft ? '已固定存进原角色的长期记忆。' : '已固定存进这一页的长期记忆。',
    noRoom && `还有 ${noRoom} 条没有存下：长期记忆最多 200 条，清理之后可以再导入一次。`,
    condensed && '全文已读完，提炼结果已自动合并压缩。',
    truncated && '（文件超过 2 万字，只读取了前 2 万字；其余内容没有参与整理）',
  ]
    .filter(Boolean)
    .join('')

/** The import of files into the memory; `imported` runs when a file has brought new lines. */
export const startMemoryImport = (imported: () => void): void => {
  const button = selectElement<HTMLButtonElement>('#memory-import')!
  const field = selectElement<HTMLInputElement>('#memory-import-file')!
  const stopButton = selectElement('#memory-import-stop')!
  let running: AbortController | undefined

  const tell = (text: string) => writeText('memory-import-status', text)

  const read = async (file: File, { signal }: AbortController): Promise<string> => {
    if (isAndroid()) {
      tell(`正在读取「${file.name}」…大文件会分段调用模型，耗时及 Token 用量随文件增大，可随时取消。`)
    }
    const text = await readTextFile(file)
    if (text.includes('\0')) throw new Error('这不是纯文本，请先另存为 UTF-8 的 .txt 再导入。')
    tell(`TA 正在读「${file.name}」并整理成记忆条目，可能要十几秒…`)
    const onProgress = ({ chunk, total, processed, length }: ImportProgress) =>
      tell(
        `正在整理「${file.name}」第 ${chunk}/${total} 段（${Math.floor((processed / length) * 100)}%）。全文分段读取，会消耗模型 Token；可取消。`,
      )
    const { activeProfileId } = agent().getSettings()
    const result = await agent().organizeMemoryImport(text, { signal, onProgress })
    return reportOf(result, agent().getSettings().activeProfileId !== activeProfileId)
  }

  const onMemoryImportFile = async (file: File) => {
    if (running) return tell('已有文件正在整理，请等待完成或取消')
    if (isAndroid() && file.size > MEMORY_IMPORT_MAX_BYTES) return tell('文件超过 50MB，请拆分后导入。')
    if (!isAndroid() && file.size > SMALL_FILE_BYTES) {
      return tell('文件太大了（超过 500KB），先删减一下再导入。')
    }
    const stop = new AbortController()
    running = stop
    // Only a long import can be stopped, and so only there a second file is worth an answer.
    if (isAndroid()) writeAttribute(stopButton, 'hidden', null)
    else button.disabled = true
    try {
      tell(await read(file, stop))
      imported()
    } catch (error) {
      tell(stop.signal.aborted ? '已取消导入，未写入记忆' : (error as Error).message || '导入失败，再试一次')
    }
    running = undefined
    button.disabled = false
    writeAttribute(stopButton, 'hidden', '')
  }

  button.addEventListener('click', () => field.click())
  onFileChosen(field, onMemoryImportFile)
  stopButton.addEventListener('click', () => {
    running?.abort()
    tell('正在取消…')
  })
}
