/**
 * An inner frame has WebRTC; and for a link alone, browsers look up a host whose name may be words of the chat. XML has
 * links with a prefix, and entities that may hold one.
 */
export const UNSAFE = /(<)(?:(?:[^\s<>]*:)?link(?=[\s/>])|!entity)|srcdoc/gi

/** Were it only taken out, what stands around it could make it anew. */
export const HARMLESS = '$1meta'

const LOADS =
  /(?:\b(?:src|srcset|poster|from|import)\s*(?:[=:(]\s*["'`]?|["'`])|url\(\s*["']?|<(?:link|image)\b[^>]*\bhref\s*=\s*["']?)(?:https?:)?\/\/|importmap/i

/** Pictures, programs and styles. A link that waits for a tap loads nothing. */
export const loadsFromNet = (source: string): boolean => LOADS.test(source)
