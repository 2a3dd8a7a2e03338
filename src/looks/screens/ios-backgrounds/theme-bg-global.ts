/*
 * Offers the home's backgrounds to other code: set, clear, undo and look up. Each change first
 * checks that the home may be edited, then goes through finish, which stores it and waits until
 * the pictures are loaded again. What changeBackground returns is handed to the caller, who can
 * pass it to undoBg.
 */
import { oneOf } from '#src/runtime/basics/value-rules'
import type { VemoThemeBg } from '#src/ui/pictures/theme-bg'
import { assertHomeEditable, floralHomeEpoch } from '#src/ui/stored/floral-home'
import { HOME_BG_KINDS, normalizeBgParams } from '../../backgrounds/theme-bg-rules'
import {
  type BackgroundChange,
  changeBackground,
  prepareThemeBgImage,
  readThemeBgParams,
  readThemeImage,
} from './background-store'
import { currentIosTheme } from './theme-store'

export const createThemeBg = (reload: () => Promise<void>): VemoThemeBg => {
  const begin = (kind: string) => {
    // Theme and epoch are fixed here, before the picture is prepared, so a theme switch during
    // that wait does not send the picture to another theme.
    const epoch = floralHomeEpoch()
    assertHomeEditable(epoch)
    const known = oneOf(kind, HOME_BG_KINDS)
    if (!known) throw new Error('bad background')
    return { theme: currentIosTheme(), kind: known, epoch }
  }

  const finish = async (change: BackgroundChange) => {
    const undo = await changeBackground(change)
    await reload()
    return undo
  }

  return {
    async setBgFromBlob(kind, blob) {
      const change = begin(kind)
      if (!blob) throw new Error('bad background')
      return finish({ ...change, blob: await prepareThemeBgImage(blob) })
    },
    async clearBg(kind) {
      const change = begin(kind)
      // With no picture stored there is nothing to undo: the answer is null and nothing reloads.
      return readThemeBgParams(change).hasImage ? finish({ ...change, blob: null }) : null
    },
    async undoBg(undo) {
      const epoch = floralHomeEpoch()
      assertHomeEditable(epoch)
      if (!undo?.theme || !undo.kind) return false
      // The fresh epoch comes last, so it wins over one that undo may carry.
      await finish({ ...undo, params: normalizeBgParams(undo.params), epoch })
      return true
    },
    getBgBlob: (kind, theme = currentIosTheme()) => readThemeImage({ theme, kind }).catch(() => null),
    hasImage: (kind, theme = currentIosTheme()) => readThemeBgParams({ theme, kind }).hasImage,
    currentTheme: currentIosTheme,
  }
}
