import { html, render } from 'lit-html'
import type { Mood } from '#src/runtime/types'
import { selectElement } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { callLocalApi } from '#src/ui/local-api'
import { dialogs } from '#src/ui/overlays/dialog'
import { createFormOverlay } from '#src/ui/overlays/form-overlay'
import { pages } from '#src/ui/pages'
import { toLocalDate } from '#src/ui/text/dates'
import markup from './mood-sheet.html?raw'
import './mood-sheet.css'

const EMOJIS = ['😊', '😌', '😔', '😤', '😴', '🥲', '🤍']

const moodHtml = ({ date, emoji, note }: Mood) =>
  html`<li><time class="small figures">${date}</time> ${emoji}${note && ` · ${note}`}</li>`

export const createMoodSheet = (): (() => Promise<void>) => {
  addMarkup(markup)
  const note = selectElement<HTMLInputElement>('#mood-note')!
  let selectedMoodEmoji = ''

  const choose = (chosen: string): void => {
    selectedMoodEmoji = chosen
    render(
      EMOJIS.map(
        (emoji) =>
          html`<button data-mood=${emoji} aria-pressed=${emoji === chosen} @click=${() => choose(emoji)}>${emoji}</button>`,
      ),
      selectElement('#mood-choices')!,
    )
  }

  const form = createFormOverlay({
    id: 'ov-mood',
    saveButton: 'mood-save',
    read: () => ({ emoji: selectedMoodEmoji, note: note.value }),
    async save() {
      if (!selectedMoodEmoji) {
        await dialogs.alert('先选一个心情吧')
        return false
      }
      const body = { date: toLocalDate(), emoji: selectedMoodEmoji, note: note.value }
      await callLocalApi('/moods', { method: 'POST', body })
      void pages.refreshMoodCard()
    },
  })

  return async () => {
    const moods = await callLocalApi('/moods?limit=7').catch(() => null)
    if (!moods) return
    const today = moods.find(({ date }) => date === toLocalDate())
    choose(today?.emoji ?? '')
    note.value = today?.note ?? ''
    render(
      moods.length ? moods.map(moodHtml) : html`<li>还没有记录，从今天开始吧</li>`,
      selectElement('#mood-history')!,
    )
    form.open(undefined, toLocalDate())
  }
}
