import type { Settings } from '../../../runtime/types'
import type { IconName } from '../../../ui/icons/names'
import { pages } from '../../../ui/pages'

/** Says something about the active role, and leads to where there is more of it. */
export interface ChatInfoCell {
  /** Of the row; its value has the same with "-value" behind it. */
  id: string
  icon: IconName
  label: string
  value?: string
  open(): unknown
}

/** The groups of the panel. Features join with a line; what changes by the day stands first. */
export const chatInfoCells = ({ character }: Settings): ChatInfoCell[][] => [
  [
    {
      id: 'chat-more-remark',
      icon: 'pen',
      label: '备注',
      value: character.userRemark || '未设置',
      open: () => pages.openRemarks(),
    },
    { id: 'chat-more-history', icon: 'search', label: '聊天记录', open: () => pages.openMessageSearch() },
  ],
]
