export const MOST_SAVED_STICKERS = 30

/** Stickers live in the settings, so they are kept small. */
export const SAVED_STICKER_SIZE = { maxSide: 480, quality: 0.82 }
