/** People paste addresses without their beginning; such a one would lead back into the app. */
export const completeAddress = (text: string): string => {
  const address = text.trim()
  return !address || /^[a-z][a-z\d+.-]*:\/\//i.test(address) ? address : `https://${address}`
}

/** Models at home have no certificate. */
const AT_HOME =
  /^(?:localhost|(?:10|127)(?:\.\d+){3}|192\.168(?:\.\d+){2}|172\.(?:1[6-9]|2\d|3[01])(?:\.\d+){2}|[a-z\d.-]+\.local)(?::\d+)?(?:\/|$)/i

/** The base address of a model service; documents often show the one for chats, which begins with it. */
export const serviceAddress = (text: string): string => {
  const address = AT_HOME.test(text.trim()) ? `http://${text.trim()}` : completeAddress(text)
  return address.replace(/\/(?:chat\/completions|messages|models)\/?$/, '')
}

const hostOf = (address: string): string | undefined => /^[^/]*\/\/([^/?#]*)/.exec(serviceAddress(address))?.[1]

export const isSameHost = (one: string, other: string): boolean =>
  hostOf(one)?.toLowerCase() === hostOf(other)?.toLowerCase()
