/** Room for any number of tokens: 12.3k, 1.2M. */
export const shortCount = (count: number): string => {
  const whole = Math.max(0, Math.round(count) || 0)
  if (whole >= 1_000_000) return `${(whole / 1_000_000).toFixed(whole < 10_000_000 ? 1 : 0)}M`
  if (whole >= 10_000) return `${(whole / 1000).toFixed(whole < 100_000 ? 1 : 0)}k`
  return String(whole)
}
