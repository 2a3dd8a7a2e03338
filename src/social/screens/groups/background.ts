import { clamp, numberOf, oneOf, recordOf } from '#src/runtime/basics/value-rules'
import { writeAttribute, writeClass, writeStyle } from '#src/ui/elements'
import { localStore, readStoredJson } from '#src/ui/stored/local-store'
import { isIos } from '#src/ui/web-view/platform'
import { MODE_THEMES, MODES, type Mode } from '../../mode-rules'

/** How one group's page looks on this device. */
export interface GroupBackground {
  img?: string
  /** The strength of the veil over the picture, in percent. */
  dim?: number
  mode?: Mode
}

export const USUAL_DIM = 30

const keyOf = (groupId: string) => `vemo_group_bg_${groupId}`

export const readGroupBackground = (groupId: string): GroupBackground => {
  const { img, dim, mode } = recordOf(readStoredJson(keyOf(groupId)))
  return {
    img: typeof img === 'string' && img.startsWith('data:image/') ? img : undefined,
    dim: dim === undefined ? undefined : clamp(numberOf(dim, USUAL_DIM), 0, 80),
    mode: oneOf(mode, MODES),
  }
}

/** Fails when the storage is full. */
export const changeGroupBackground = (groupId: string, changes: GroupBackground): void =>
  localStore.setItem(keyOf(groupId), JSON.stringify({ ...readGroupBackground(groupId), ...changes }))

export const removeGroupBackground = (groupId: string): void => localStore.removeItem(keyOf(groupId))

export const dimOf = ({ dim }: GroupBackground): number => dim ?? (isIos() ? 0 : USUAL_DIM)

/** Dresses a `.gc-room`: the page, or its small likeness in the settings. */
export const applyGroupBackground = (room: HTMLElement, background: GroupBackground): void => {
  const { img, mode = 'auto' } = background
  const backdrop = room.querySelector<HTMLElement>('.gc-backdrop')!
  writeAttribute(room, 'data-theme', MODE_THEMES[mode])
  writeClass(room, 'gc-has-bg', Boolean(img))
  writeStyle(backdrop, 'background-image', img ? `url(${JSON.stringify(img)})` : '')
  writeStyle(backdrop, '--dim', String(dimOf(background) / 100))
}
