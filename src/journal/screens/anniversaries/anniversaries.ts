import { selectElement, writeAttribute, writeText } from '#src/ui/elements'
import { callLocalApi } from '#src/ui/local-api'
import { toLocalDate } from '#src/ui/text/dates'
import type { DatedAnniversary } from '../../anniversary-rules'

/** Those of the active role, the soonest first; null when they cannot be read. */
export const loadAnniversaries = (): Promise<DatedAnniversary[] | null> =>
  callLocalApi(`/anniversaries?localDate=${toLocalDate()}`).catch(() => null)

export const showAnniversaryBanner = async (): Promise<void> => {
  const titles = (await loadAnniversaries())?.filter(({ isToday }) => isToday).map(({ title }) => title)
  if (!titles) return
  writeText('anniv-banner', titles.length ? `✦ 今天是 ${titles.join('、')}` : '')
  writeAttribute(selectElement('#anniv-banner')!, 'hidden', titles.length ? null : '')
}
