/** Each storage words this in its own way, mostly in English. */
export const notSaved = (cause: unknown): Error =>
  Object.assign(new Error('没能保存，可能是存储空间不足，请腾出一些空间再试'), { cause })
