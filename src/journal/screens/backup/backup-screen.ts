import { listOf, messageOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { onFileChosen } from '#src/ui/controls/files'
import { nextFrame, selectElement, writeAttribute, writeStyle, writeText } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { ask, dialogs, type Question } from '#src/ui/overlays/dialog'
import { showOverlay } from '#src/ui/overlays/overlays'
import { markAllRead, markConversationRead } from '#src/ui/stored/read-marks'
import { endTalk } from '#src/ui/talk-state'
import { formatStamp, readablePath } from '../../backup/archive-rules'
import { isFurtherFile } from '../../backup/further-file-rules'
import { holdsOwnRoles, replacesAccount } from '../../backup/import-rules'
import { MAX_BACKUP_BYTES } from '../../backup/snapshot-rules'
import markup from './backup.html?raw'
import { showNotionStatus } from './notion-status'
import './backup.css'

const NOTION_HINT = 'Notion 的授权就在下面「归档到 Notion」那一段：填集成密钥 + 页面链接，再点「测试连接」。'
const LOADING = '正在读取备份设置…'

const notionErrorText = (error: unknown): string =>
  // The iPhone's engine says "Load failed".
  /Failed to fetch|Load failed|Network|ERR_/i.test(messageOf(error))
    ? '连不上 Notion。检查手机网络；如果你在电脑上跑网页版，浏览器会拦掉 Notion 的跨域请求，这个功能要装到手机上才能用。'
    : messageOf(error)

const formatBackupTime = (at: number): string => formatStamp(at) || '还没有过'

const visiblePagesNote = (count: number | null): string => {
  if (count === null) return ''
  if (count > 1) return `\u3000TA 在聊天里能搜到 ${count}${count >= 20 ? '+' : ''} 个页面。`
  return `\u3000⚠️ 但这个集成目前只能看到 ${count} 个页面，所以 TA 在聊天里搜 Notion 基本会是空的。想让 TA 读到别的页面，要去 Notion 里逐个打开那些页面 → 右上角 ⋯ →「连接」→ 选中同一个集成（子页面会自动继承，父页面连一次就够）。`
}

const failuresNote = (failures: string[]): string =>
  failures.length
    ? `\n有 ${failures.length} 段没成功：${failures.slice(0, 3).join('；')}${failures.length > 3 ? '…' : ''}`
    : ''

const notSaved = (filename: string) => `${filename} 还在 App 里面，没有存到别处。删掉 App 或换手机之前，请再导出一次。`

const UNCHANGED = '已取消，什么都没改。'

const WHOSE: Question = {
  title: '这是你自己的备份吗？',
  note: '是：全部照原样回来，包括权限、模型服务和服务器账号。\n\n不是：只把里面的角色和聊天加进来，这台手机上的一切都不变。',
  yes: '是我自己的',
  no: '别人给的',
}

/** From here on an import takes minutes on a phone. */
const LARGE_FILE = 50 * 1024 * 1024

const TAP_MS = 400

/** Long work on the main thread follows: its status has to be on the screen first. */
const letStatusShow = () => new Promise((resolve) => setTimeout(resolve, 30))

/** The phone's microphone and its own call screen would outlive the page. */
const restart = () => {
  endTalk()
  location.reload()
}

export const createBackupScreen = () => {
  addMarkup(markup)
  const { backup } = agent()
  const field = (id: string) => selectElement<HTMLInputElement>(`#${id}`)!
  const [token, page, picker] = [field('backup-notion-token'), field('backup-notion-page'), field('backup-import-file')]
  const status = selectElement('#backup-status')!
  let backupBusy = false
  let restarting = false
  /** Fields that were never filled say nothing of what is stored. */
  let filled = false

  let judging: ReturnType<typeof setTimeout> | undefined

  const setBackupStatus = (text: string, tone?: 'ok' | 'warn') => {
    clearTimeout(judging)
    writeText(status.id, text)
    writeAttribute(status, 'data-tone', tone ?? null)
  }

  const showLastRuns = async () => {
    const config = await backup.loadBackupConfig()
    const { lastNotionBackupAt: at, lastNotionSummary: summary } = config
    writeText('backup-last-notion', at ? `${formatBackupTime(at)}（${summary || '已完成'}）` : '还没有备份过')
    writeText('backup-last-local', formatBackupTime(config.lastLocalExportAt))
    const { awaitedFiles = [] } = config
    writeText('backup-awaited', awaitedFiles.length ? `还没导入的后续文件：${awaitedFiles.join('、')}` : '')
    showNotionStatus(config)
    return config
  }

  const loadBackupSettings = async () => {
    const config = await showLastRuns()
    token.value = config.notionToken
    page.value = config.notionParentPageId
    filled = true
  }

  const saveNotionFields = async () => {
    if (!filled) {
      const stored = await backup.loadBackupConfig()
      token.value ||= stored.notionToken
      page.value ||= stored.notionParentPageId
      filled = true
    }
    const config = await backup.saveBackupConfig({
      notionToken: token.value.trim(),
      notionParentPageId: page.value.trim(),
    })
    showNotionStatus(config)
    return config
  }

  const setBusy = (busy: boolean) => {
    backupBusy = busy
    for (const button of document.querySelectorAll<HTMLButtonElement>('[data-backup-action]')) button.disabled = busy
  }

  const run = async (firstStatus: string, action: () => Promise<void>) => {
    if (backupBusy) return
    setBusy(true)
    setBackupStatus(firstStatus)
    try {
      await letStatusShow()
      await action()
    } catch (error) {
      setBackupStatus(notionErrorText(error), 'warn')
    } finally {
      setBusy(restarting)
    }
  }

  const testConnection = async () => {
    const { pageTitle, visiblePages } = await backup.testNotion(await saveNotionFields())
    const tone = visiblePages !== null && visiblePages <= 1 ? 'warn' : 'ok'
    setBackupStatus(`连上了：「${pageTitle}」。备份会建在这一页下面。${visiblePagesNote(visiblePages)}`, tone)
  }

  const archive = async () => {
    await saveNotionFields()
    const { summary, failures } = await backup.backupToNotion({
      onProgress: ({ phase, done, total, label }) =>
        setBackupStatus(phase === 'write' && total ? `${done}/${total}\u3000${label}` : label || '处理中…'),
    })
    setBackupStatus(`备份完成。${summary}${failuresNote(failures)}`, failures.length ? 'warn' : 'ok')
    await showLastRuns().catch(() => {})
  }

  /** The iPhone keeps the file inside the app, and deletes both together. */
  const onInsideApp = () =>
    ask({
      title: '备份还没有存下来',
      note: '文件还在 App 里面，删掉 App 它就没了。要再打开一次分享，把它存到别处吗？',
      yes: '再分享一次',
      no: '先不要',
    })

  const exportAll = async () => {
    const { filename, bytes, shared, insideApp, path, followedBy, missingMedia } = await backup.exportSnapshot({
      onProgress: ({ done, total }) => setBackupStatus(`${done}/${total}\u3000正在打包图片和语音…`),
      onInsideApp,
    })
    const further = followedBy.length ? `和 ${followedBy.length} 个后续文件` : ''
    const file = `${filename}${further}（约 ${Math.max(bytes / 1_048_576, 0.1).toFixed(1)} MB）`
    const done = shared ? `已导出 ${file}，记得存到网盘或发给自己。` : `已保存 ${file}：${readablePath(path)}`
    const told = [insideApp ? notSaved(filename) : done]
    if (missingMedia) told.push(`有 ${missingMedia} 个图片或语音读不出来或写不下，不在备份里。`)
    setBackupStatus(told.join('\n'), insideApp || missingMedia ? 'warn' : 'ok')
    await showLastRuns().catch(() => {})
  }

  const exportReadable = async () => {
    const { filename, counts, insideApp } = await backup.exportReadable({ onInsideApp })
    if (insideApp) return setBackupStatus(notSaved(filename), 'warn')
    setBackupStatus(`已导出 ${filename}：${counts.threads} 段对话、${counts.messages} 条消息。`, 'ok')
  }

  const restartSoon = (text: string) => {
    restarting = true
    setBackupStatus(`${text}，正在重启界面…`, 'ok')
    setTimeout(restart, 600)
  }

  const importFurther = async (given: unknown) => {
    const { added, awaitedFiles } = await backup.importFurther(given, {
      onProgress: ({ done }) => setBackupStatus(`正在放回图片和语音…\u3000${done}`),
    })
    const done = added ? `放回了 ${added} 个图片和语音` : '这个文件里的图片和语音都已经在了'
    if (!awaitedFiles.length) return restartSoon(done)
    setBackupStatus(`${done}。接着选下一个后续文件。`, 'ok')
    await showLastRuns().catch(() => {})
  }

  const importFile = async (file: File) => {
    if (file.size > MAX_BACKUP_BYTES) throw new Error('这个文件太大了，不是 vemo 能导入的备份')
    const tell = async (step: string) => {
      setBackupStatus(file.size > LARGE_FILE ? `${step}\n文件很大，要几分钟。请让 App 一直开着。` : step)
      await letStatusShow()
    }
    const given = await backup.readFile(file, (share) => tell(`正在读取备份文件…\u3000${Math.round(share * 100)}%`))
    if (isFurtherFile(given)) return importFurther(given)
    const snapshot = backup.validateSnapshot(given)
    await tell('正在清点对话和消息…')
    const { exportedAtText, counts } = backup.describeSnapshot(snapshot)
    const own = agent().getSettings()
    const isOwn = holdsOwnRoles(snapshot.settings, own) || (await ask(WHOSE))
    if (isOwn === undefined) return setBackupStatus(UNCHANGED)
    const further = listOf(snapshot.followedBy).length
    const agreed = await dialogs.confirm(
      `这份备份来自 ${exportedAtText || '未知时间'}\n` +
        `包含 ${counts.characters} 个角色、${counts.threads} 段对话、${counts.messages} 条消息、${counts.memories} 条长期记忆。\n\n` +
        (further ? `还有 ${further} 个后续文件装着更早的图片，导入后接着在这里选。\n\n` : '') +
        (isOwn && replacesAccount(snapshot.settings, own)
          ? '这台手机现在的服务器账号会换成备份里的。想留着它，请先导出一份备份。\n\n'
          : '') +
        (isOwn
          ? '导入会用它整体替换当前的角色和聊天记录，当前数据会先另存一份应急快照，但请谨慎。'
          : '只加进这里还没有的角色，连同他们的聊天和共同手账；你自己的角色和记录都还在。') +
        '\n\n确定导入吗？',
    )
    if (!agreed) return setBackupStatus(UNCHANGED)

    endTalk()
    await tell('正在导入…')
    await backup.importSnapshot(snapshot, {
      isOwn,
      onProgress: ({ done, total }) =>
        setBackupStatus(done < total ? `${done}/${total}\u3000正在放回图片和语音…` : '正在保存聊天记录…'),
    })
    if (isOwn) markAllRead()
    else for (const chat of listOf(recordOf(snapshot.db).conversations)) markConversationRead(textOf(recordOf(chat).id))
    restartSoon('导入完成')
  }

  const onPress = (id: string, act: () => unknown) => field(id).addEventListener('click', act)
  onPress('backup-export-json', () => run('正在打包完整备份…', exportAll))
  onPress('backup-export-md', () => run('正在整理聊天记录…', exportReadable))
  onPress('backup-notion-test', () => run('正在连接 Notion…', testConnection))
  onPress('backup-notion-run', () => run('准备中…', archive))
  onPress('backup-import', () => picker.click())
  onFileChosen(picker, (file) => run('正在读取备份文件…', () => importFile(file)))
  // The foot is as high as what it tells; the field that has the focus stays clear of it.
  const makeRoom = () => {
    if (status.textContent === NOTION_HINT) setBackupStatus('')
    writeStyle(selectElement('#ov-backup')!, 'scroll-padding-bottom', `${status.parentElement!.offsetHeight + 16}px`)
  }
  for (const one of [token, page]) one.addEventListener('focus', makeRoom)
  const judgeLink = () => {
    if (!page.value.trim()) return
    if (backup.parseNotionId(page.value)) setBackupStatus('页面链接认出来了。', 'ok')
    else setBackupStatus('这个链接里认不出 Notion 页面 ID，确认是不是复制了完整链接。', 'warn')
  }
  // The tap that ends the typing may be on a button just above the foot, which must not grow under the finger.
  page.addEventListener('blur', () => {
    clearTimeout(judging)
    judging = setTimeout(judgeLink, TAP_MS)
  })

  const open = async (message = '') => {
    showOverlay('ov-backup')
    // An action that is under way keeps its line.
    if (backupBusy) return
    setBackupStatus(message || LOADING)
    try {
      await loadBackupSettings()
      if (status.textContent === LOADING) setBackupStatus('')
    } catch (error) {
      setBackupStatus(`备份设置读取失败：${notionErrorText(error)}`, 'warn')
    }
  }

  return {
    open,
    async openAtNotion() {
      await Promise.all([open(NOTION_HINT), nextFrame()])
      const underBar = selectElement('#ov-backup > .bar')!.offsetHeight + 24
      selectElement('#ov-backup')!.scrollTop = selectElement('#backup-notion')!.offsetTop - underBar
    },
  }
}
