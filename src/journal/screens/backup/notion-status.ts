import { writeText } from '#src/ui/elements'
import { type BackupConfig, notionLogin } from '../../backup/config-rules'

/** The cell tells that the connection is filled in, not that it was tested. */
export const showNotionStatus = (config: BackupConfig): void => {
  const { token, parent } = notionLogin(config)
  writeText('home-notion-status', token && parent ? '已连接' : '未连接')
}
