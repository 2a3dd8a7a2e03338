import { roleName } from '#src/runtime/role/role-rules'
import { agent, findRole } from '#src/ui/agent'
import { createRoleBanner } from '#src/ui/overlays/role-banner'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'

/** The way in without the passcode, and being caught at it. */
export const createPeek = (open: (roleId: string) => void, closePhone: () => void) => {
  let peekKickOutPending = false
  let isAsking = false

  const banner = createRoleBanner('peek-toast', () => {
    if (!peekKickOutPending) return
    peekKickOutPending = false
    closePhone()
    pages.goToRoster()
    showToast('TA 把手机抢回去了')
  })

  const showPeekToast = (roleId: string, text: string, kickOut: boolean) => {
    const role = findRole(roleId)
    banner.show(roleName(role), role?.character.avatar ?? '', '\u00a0· 发现你在偷看手机', text)
    peekKickOutPending = kickOut
  }

  const getCaught = async (roleId: string) => {
    const reaction = await agent().getPhonePeekReaction(roleId)
    if (!reaction) return
    showPeekToast(roleId, reaction.text, reaction.kickOut)
    if (roleId === agent().getSettings().activeProfileId) pages.reloadOpenConversation()
    await pages.refreshConversationList()
  }

  return async (roleId: string): Promise<void> => {
    // A second tap while the first is being counted would cost a second peek.
    if (isAsking) return
    isAsking = true
    try {
      const { remaining } = await agent().peekPhone(roleId)
      open(roleId)
      showToast(`偷看成功，今天还能偷看 ${remaining} 次`)
      void getCaught(roleId)
    } finally {
      isAsking = false
    }
  }
}
