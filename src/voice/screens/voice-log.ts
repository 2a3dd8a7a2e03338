import type { Phone } from '#src/platform/phone'

/** A "[voice]" or "[call]" line. On the iPhone it leaves the page: never put anybody's words into it. */
export const voiceLog = (phone: Phone, line: string): void => {
  console.info(line)
  if (phone.platform === 'ios') phone.plugins.VemoVoice.debugLog({ message: line.slice(0, 800) }).catch(() => {})
}
