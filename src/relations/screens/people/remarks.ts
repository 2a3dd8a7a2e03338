/*
 * Fills two fields with the remarks of the active role and saves them, trimmed, for that role.
 */
import { agent } from '#src/ui/agent'
import { selectElement } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { createFormOverlay } from '#src/ui/overlays/form-overlay'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import markup from './remarks.html?raw'

const OVERLAY = 'ov-remarks'

/** What the user and a role call each other. */
export const createRemarksEditor = () => {
  // The markup has to be in the page before the fields below are looked up.
  addMarkup(markup)
  const forRole = selectElement<HTMLInputElement>('#remark-user-to-ai')!
  const forUser = selectElement<HTMLInputElement>('#remark-ai-to-user')!
  // Set at opening and kept until the next one, so a save goes to the role whose remarks were
  // shown even if another became active meanwhile.
  let roleId = ''
  const read = () => ({ userRemark: forRole.value.trim(), assistantRemark: forUser.value.trim() })

  const form = createFormOverlay({
    id: OVERLAY,
    saveButton: 'remarks-save',
    ofRole: true,
    read,
    async save() {
      await agent().saveRemarks(roleId, read())
      pages.refreshVemoHome()
      showToast('双向备注已保存')
    },
  })

  return () => {
    const { activeProfileId, character } = agent().getSettings()
    roleId = activeProfileId
    forRole.value = character.userRemark
    forUser.value = character.assistantRemark
    form.open(roleId)
  }
}
