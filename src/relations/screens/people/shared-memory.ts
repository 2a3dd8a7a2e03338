/*
 * Edits the shared memory in the settings, a switch and a text, and stores both together.
 */
import { agent } from '#src/ui/agent'
import { selectElement } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { createFormOverlay } from '#src/ui/overlays/form-overlay'
import { showToast } from '#src/ui/overlays/toast'
import markup from './shared-memory.html?raw'

export const createSharedMemoryEditor = () => {
  addMarkup(markup)
  const enabled = selectElement<HTMLInputElement>('#shared-memory-enabled')!
  const content = selectElement<HTMLTextAreaElement>('#shared-memory-content')!
  // The form and the save both use this, so they see the same trimmed text. The switch is kept as
  // it is even when the text is empty.
  const read = () => ({ enabled: enabled.checked, content: content.value.trim() })

  const form = createFormOverlay({
    id: 'ov-shared-memory',
    saveButton: 'shared-memory-save',
    read,
    async save() {
      await agent().saveSettings({ sharedMemory: read() })
      showToast('共同记忆库已保存')
    },
  })

  return () => {
    // The fields are filled before the form opens, replacing whatever an earlier opening left in
    // them.
    const { sharedMemory } = agent().getSettings()
    enabled.checked = sharedMemory.enabled
    content.value = sharedMemory.content
    form.open()
  }
}
