/** People paste addresses without their beginning; such a one would lead back into the app. */
export const completeAddress = (text: string): string => {
  const address = text.trim()
  return !address || /^[a-z][a-z\d+.-]*:\/\//i.test(address) ? address : `https://${address}`
}

/** The base address of a model service; documents often show the one for chats, which begins with it. */
export const serviceAddress = (text: string): string =>
  completeAddress(text).replace(/\/(?:chat\/completions|messages|models)\/?$/, '')

const hostOf = (address: string): string | undefined => /^[^/]*\/\/([^/?#]*)/.exec(serviceAddress(address))?.[1]

export const isSameHost = (one: string, other: string): boolean =>
  hostOf(one)?.toLowerCase() === hostOf(other)?.toLowerCase()
