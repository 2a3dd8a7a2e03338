/** A notification's id out of a record's: always the same one, and one that every phone accepts. */
export const noticeIdOf = (key: string): number => {
  let hash = 0
  for (let at = 0; at < key.length; at += 1) hash = (hash << 5) - hash + key.charCodeAt(at)
  return Math.abs(hash) % 2_147_483_647
}
