import { attempt } from '../../ui/attempt'
import type { FeatureScreens } from '../../ui/feature-screens'
import { lateScreen } from '../../ui/late-screen'

export const createRolePhoneScreens = () => {
  const phonePage = lateScreen(() => import('./page/phone-page').then((m) => m.createPhonePage()))
  return {
    pages: {
      openRolePhone: (roleId, options) =>
        attempt(async () => (await phonePage()).openRolePhone(roleId, options), '暂时打不开'),
    },
  } satisfies FeatureScreens
}
