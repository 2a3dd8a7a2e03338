export interface BackupConfig {
  notionToken: string
  /** A link or an id, as typed. */
  notionParentPageId: string
  notionDatabaseId: string
  notionDataSourceId: string
  notionMemoryDatabaseId: string
  notionMemoryDataSourceId: string
  /** The page last written for each thread. */
  notionPages: Record<string, { pageId: string; sig: string; updatedAt: number }>
  lastNotionBackupAt: number
  lastNotionSummary: string
  lastLocalExportAt: number
  lastLocalExportPath: string
  /** Files with the rest of an imported backup's pictures, which are still to be imported. */
  awaitedFiles?: string[]
}

export const defaultBackupConfig = (): BackupConfig => ({
  notionToken: '',
  notionParentPageId: '',
  notionDatabaseId: '',
  notionDataSourceId: '',
  notionMemoryDatabaseId: '',
  notionMemoryDataSourceId: '',
  notionPages: {},
  lastNotionBackupAt: 0,
  lastNotionSummary: '',
  lastLocalExportAt: 0,
  lastLocalExportPath: '',
})

/**
 * The dashed id in a page's link; empty when there is none. A link ends in the page's name and its id,
 * and the name's last letters may look like digits of the id.
 */
export const parseNotionId = (link: string): string => {
  const runs = link.replace(/-/g, '').match(/[0-9a-f]{32,}/gi)
  const digits = runs?.pop()?.slice(-32).toLowerCase() ?? ''
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

export const notionLogin = ({ notionToken, notionParentPageId }: BackupConfig) => ({
  token: notionToken.trim(),
  parent: parseNotionId(notionParentPageId),
})
