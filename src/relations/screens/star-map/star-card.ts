/*
 * Shows one star map card in a form, either an existing one or a blank one for a new star. Opening
 * settles `card` and `roleId`, and saving and deleting rely on these two until the next opening.
 * After a change has succeeded, the owner of the form is told through `changed`, so that it can
 * draw again.
 */
import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute, writeText } from '#src/ui/elements'
import { ask, dialogs } from '#src/ui/overlays/dialog'
import { createFormOverlay } from '#src/ui/overlays/form-overlay'
import { toLocalDate } from '#src/ui/text/dates'
import { STAR_MAP_LIMITS } from '../../star-map/star-card-rules'
import type { StarMapCard } from '../../types'

const OVERLAY = 'ov-star-map-card'

/** The card behind a star; `changed` hears of every change, with the id of a card that is new. */
export const createStarCardEditor = (changed: (created?: string) => void) => {
  const find = <Part extends HTMLElement = HTMLInputElement>(part: string) => selectElement<Part>(`#smc-${part}`)!
  const title = find('title')
  const body = find<HTMLTextAreaElement>('text')
  const cardDate = find('date')
  const tags = find('tags')
  let card: StarMapCard | undefined
  let roleId = ''

  // Spaces and commas of three kinds part the tags: '海, 猫、' splits into '海', '猫' and an empty
  // string, which the filter drops before the limit is counted.
  const read = () => ({
    title: title.value,
    body: body.value,
    cardDate: cardDate.value,
    tags: tags.value
      .split(/[\s,，、]+/)
      .filter(Boolean)
      .slice(0, STAR_MAP_LIMITS.maxTags),
  })

  const form = createFormOverlay({
    id: OVERLAY,
    saveButton: 'smc-save',
    read,
    async save() {
      if (card) {
        await agent().starMapUpdate(card.id, read(), roleId)
        changed()
      } else changed((await agent().starMapCreate(read(), roleId)).id)
    },
  })

  find('delete').addEventListener('click', async () => {
    const question = { title: `删掉「${card!.title}」这颗星星？`, note: '删除后无法恢复。', yes: '删除', no: '取消' }
    if (!(await ask({ ...question, danger: true }))) return
    try {
      // Closing comes after the deletion, so a failure leaves the form open under the message.
      await agent().starMapDelete(card!.id, roleId)
      form.close()
      changed()
    } catch (error) {
      await dialogs.alert((error as Error).message)
    }
  })

  /** Without an id the card is a new one. */
  return (cardId?: string) => {
    const cards = agent().starMapList()
    card = cards.find(({ id }) => id === cardId)
    // An id that is no longer in the list opens nothing, rather than a blank new card.
    if (cardId && !card) return
    const { activeProfileId, character } = agent().getSettings()
    roleId = activeProfileId
    const owner = `属于 ${character.name.trim() || 'TA'}`
    const author = card?.source === 'tool' ? 'TA' : card?.source === 'synced' ? '同步' : '你'
    writeText('smc-head', card ? `星图卡片 · ${card.cardDate}` : '记一张星图卡片')
    writeText('smc-meta', card ? `由 ${author} 记下 · ${owner}` : `将由你记下 · ${owner}`)
    writeAttribute(find('delete'), 'hidden', card ? null : '')
    title.value = card?.title ?? ''
    body.value = card?.body ?? ''
    cardDate.value = card?.cardDate ?? toLocalDate()
    tags.value = card?.tags.join(' ') ?? ''
    const byUser = cards.filter(({ source }) => source === 'user')
    // An existing card passes 0. A new one passes the latest `createdAt` among the user's own
    // cards: 5 and 9 give 9, and no such cards give 0.
    form.open(roleId, card?.id, card ? 0 : Math.max(0, ...byUser.map(({ createdAt }) => createdAt)))
  }
}
