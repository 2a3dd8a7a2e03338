import { roleName } from '#src/runtime/role/role-rules'
import { agent, findRole } from '#src/ui/agent'
import { createRoleBanner } from '#src/ui/overlays/role-banner'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'

interface PeekedPhone {
  open(roleId: string): void
  isHeld(roleId: string): boolean
  close(): void
}

/** The way in without the passcode, and being caught at it. */
export const createPeek = (phone: PeekedPhone) => {
  /** The role that takes its phone back when its words have been read. */
  let snatching = ''
  let isAsking = false

  const banner = createRoleBanner('peek-toast', () => {
    const roleId = snatching
    snatching = ''
    // Whoever has put the phone away may be writing elsewhere by now.
    if (!roleId || !phone.isHeld(roleId)) return
    phone.close()
    pages.goToRoster()
    showToast('TA 把手机抢回去了')
  })

  const showPeekToast = (roleId: string, text: string, kickOut: boolean) => {
    const role = findRole(roleId)
    banner.show(roleName(role), role?.character.avatar ?? '', '\u00a0· 发现你在偷看手机', text)
    snatching = kickOut ? roleId : ''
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
      phone.open(roleId)
      showToast(`偷看成功，今天还能偷看 ${remaining} 次`)
      void getCaught(roleId)
    } finally {
      isAsking = false
    }
  }
}
