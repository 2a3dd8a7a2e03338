import { createRoleBanner } from '#src/ui/overlays/role-banner'

/** The banner with which the guard drops in. */
export const createGuardToast = () => {
  const { banner, show, close } = createRoleBanner('guard-toast')
  banner.addEventListener('keydown', ({ key }) => {
    if (key === 'Enter' || key === ' ') close()
  })
  return show
}
