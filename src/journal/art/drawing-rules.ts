export interface StickerDrawing {
  type: string
  label: string
  /** The four cats are cells of one picture, two by two. */
  cell?: number
}

export const STICKER_DRAWINGS: StickerDrawing[] = [
  { type: 'bow', label: '蝴蝶结' },
  { type: 'heart', label: '心动' },
  { type: 'flower', label: '小花' },
  { type: 'moon', label: '月亮' },
  { type: 'cat', label: '小猫' },
  { type: 'letter', label: '来信' },
  { type: 'coffee', label: '咖啡' },
  { type: 'cat_bouquet', label: '抱花猫', cell: 0 },
  { type: 'cat_yarn', label: '毛线猫', cell: 1 },
  { type: 'cat_reader', label: '读书猫', cell: 2 },
  { type: 'cat_stretch', label: '伸懒腰', cell: 3 },
  { type: 'date', label: '约会' },
  { type: 'miss', label: '想你' },
  { type: 'music', label: '一起听' },
  { type: 'happy', label: '好日子' },
  { type: 'tape', label: '纸胶带' },
]

export const isFloralCat = ({ cell }: StickerDrawing): boolean => cell !== undefined
