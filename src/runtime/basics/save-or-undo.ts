/** Takes back a change that could not be saved. Left in the records, the next save would store what was told as failed. */
export const saveOrUndo = async (saving: Promise<unknown>, undo: () => void): Promise<void> => {
  try {
    await saving
  } catch (error) {
    undo()
    throw error
  }
}
