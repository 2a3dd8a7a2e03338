/** Runs work that nothing depends on: a failure is only logged. */
export const logFailure = async (tag: string, work: () => unknown): Promise<void> => {
  try {
    await work()
  } catch (error) {
    console.warn(tag, error)
  }
}
