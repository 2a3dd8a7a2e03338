/*
 * Describes the furnishing of a role's room: for each style a name, a picture and the places one
 * can touch, and beside them the titles of the notes kept there. The room screen looks up a style
 * to draw it, and the sheets use the same tables for their lists.
 */
import type { LifeRoom } from '../../types'
import type { Hotspot } from '../space/room-space'

/** What a thing in a room opens. */
export type RoomObject = 'reading' | 'music' | 'project' | 'journal' | 'bar' | 'tea' | 'rest' | 'schedule' | 'window'

interface RoomStyle {
  name: string
  picture: string
  hotspots: readonly Hotspot<RoomObject>[]
}

/**
 * The same object may carry another label in each style: journal is 书桌, 生活小记 or 写字桌. The four
 * objects rest, journal, schedule and window are in all three styles.
 */
export const LIFE_ROOM_STYLES: Record<LifeRoom['style'], RoomStyle> = {
  quiet: {
    name: '冷淡极简',
    picture: 'rooms/room-quiet.jpg',
    hotspots: [
      ['reading', '书柜', 0, 12, 23, 42],
      ['rest', '双人床', 17, 38, 65, 24],
      ['journal', '书桌', 78, 58, 22, 26],
      ['schedule', '时钟与行程', 68, 17, 18, 12],
      ['music', '音响', 82, 54, 16, 10],
      ['window', '去小城', 83, 12, 17, 37],
    ],
  },
  vivid: {
    name: '活力混搭',
    picture: 'rooms/room-vivid.jpg',
    hotspots: [
      ['bar', '酒柜吧台', 72, 15, 28, 41],
      ['music', '唱片与吉他', 0, 56, 29, 32],
      ['schedule', '留言板', 21, 20, 19, 14],
      ['rest', '双人床', 0, 35, 65, 28],
      ['journal', '生活小记', 66, 67, 32, 17],
      ['window', '去小城', 42, 12, 29, 30],
    ],
  },
  wood: {
    name: '温暖木质',
    picture: 'rooms/room-wood.jpg',
    hotspots: [
      ['tea', '两人茶桌', 0, 43, 36, 14],
      ['journal', '写字桌', 54, 33, 23, 12],
      ['schedule', '挂历', 58, 23, 15, 11],
      ['rest', '双人床', 45, 39, 55, 31],
      ['project', '陶器柜', 27, 24, 26, 24],
      ['window', '去小城', 0, 17, 27, 28],
    ],
  },
}

/** A room that a newer version has furnished shows as the quiet one. */
export const roomStyleOf = (style: LifeRoom['style']): RoomStyle => LIFE_ROOM_STYLES[style] ?? LIFE_ROOM_STYLES.quiet

/**
 * The keys are also the fields under which a room stores its notes, so renaming one changes what
 * is read and saved.
 */
export const ROOM_NOTE_TITLES = {
  reading: '正在读的书',
  music: '最近在听',
  project: '正在做的小事',
  journal: '房间里的小记',
} as const

export type RoomNote = keyof typeof ROOM_NOTE_TITLES
