const secretsIn = (value: unknown, name = ''): string[] => {
  if (typeof value === 'string')
    return /(?:key|token|credential|secret)$/i.test(name) && value.trim() ? [value.trim()] : []
  return Object.entries(value ?? {}).flatMap(([key, inner]) => secretsIn(inner, key))
}

/** Services like to quote the key that they refuse, and an address may carry one in its query. */
export const withoutSecrets = (text: string, holder: object): string =>
  secretsIn(holder)
    .sort((a, b) => b.length - a.length)
    .reduce((rest, secret) => rest.split(secret).join('***'), text)
    .replace(/(https?:\/\/[^\s?]+)\?\S+/gi, '$1')
