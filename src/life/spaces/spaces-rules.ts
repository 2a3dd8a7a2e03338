import { DAY_MS } from '#src/runtime/basics/date-rules'
import { clamp, oneOf, shortText } from '#src/runtime/basics/value-rules'
import { BABY_STAGES } from '../baby-rules'
import type { Baby, LifeRoom, NurseryState, SpacesState } from '../types'

const ROOM_STYLES = ['quiet', 'vivid', 'wood'] as const
export const OUTFITS = ['bunny', 'bear', 'stars'] as const
export const TOYS = ['rattle', 'bear', 'blocks', 'book'] as const

/** The first and the last day of each growth stage. */
const STAGE_DAYS: Record<Baby['stage'], [min: number, max: number]> = {
  newborn: [0, 89],
  infant: [90, 364],
  toddler: [365, 1094],
  child: [1095, 36_500],
}

const NOTE_LENGTHS = { title: 40, reading: 500, project: 500, music: 500, journal: 2000 }
const PHOTO_LENGTH = 900_000

export const newSpaces = (): SpacesState => ({ version: 1, rooms: {}, babies: {} })

/** Roles that stand side by side in the roster get different rooms. */
export const defaultRoom = (placeInRoster: number): LifeRoom => ({
  style: ROOM_STYLES[placeInRoster % ROOM_STYLES.length]!,
  title: '',
  reading: '',
  project: '',
  music: '',
  journal: '',
  photo: '',
})

export const defaultNursery = (baby: Baby): NurseryState => ({
  outfit: 'bunny',
  toy: 'bear',
  stage: baby.stage,
  hold: false,
  keepsakes: [],
  transitions: [],
})

const checkedPhoto = (photo: unknown): string => {
  if (!photo) return ''
  const isPicture = typeof photo === 'string' && /^data:image\/(?:jpeg|png|webp);base64,[\w+/]+=*$/.test(photo)
  if (!isPicture || photo.length > PHOTO_LENGTH) throw new Error('请选择较小的照片')
  return photo
}

/** The fields of the patch in the form in which they are stored. */
export const checkedRoomPatch = (patch: Partial<LifeRoom>): Partial<LifeRoom> => {
  const checked: Partial<LifeRoom> = {}
  for (const [field, length] of Object.entries(NOTE_LENGTHS) as [keyof typeof NOTE_LENGTHS, number][]) {
    if (field in patch) checked[field] = shortText(patch[field], length)
  }
  if ('style' in patch) {
    checked.style = oneOf(patch.style, ROOM_STYLES)
    if (!checked.style) throw new Error('请选择房间风格')
  }
  if ('photo' in patch) checked.photo = checkedPhoto(patch.photo)
  return checked
}

/** A baby is never younger nor older than the stage that the user has confirmed. */
export const nurseryGrowthAge = (baby: Baby, nursery: NurseryState, now: number): number => {
  const stage = oneOf(nursery.stage, BABY_STAGES) ?? 'newborn'
  const realAge = Math.max(0, now - baby.bornAt) / DAY_MS
  const held = nursery.hold && Number.isFinite(nursery.heldDays) ? nursery.heldDays! : realAge
  return clamp(held, ...STAGE_DAYS[stage])
}
