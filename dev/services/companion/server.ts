import { type PracticeService, startPracticeService } from '../practice-service'
import { createEmotionRoutes } from './emotion'
import { createPushRoutes } from './push'
import { type Account, perAccount, refusal } from './routes'
import { keepCompany } from './social/company'
import { createSocial, type Social } from './social/social'
import { createStarMapRoutes } from './star-map'

export interface PracticeCompanionServer extends PracticeService<Account> {
  /** The account of this token; one is made, as by a login, when there is none. */
  account(token: string): Account
  social: Social
}

export const COMPANION_ADDRESS = 'https://companion.test'
/** Of an account that is there from the start. */
export const COMPANION_TOKEN = 'practice-token'

/** The companion server as far as it has been needed. A feature adds its routes in a file of its own. */
export const startCompanionServer = async ({ withCompany = false } = {}): Promise<PracticeCompanionServer> => {
  const push = createPushRoutes()
  const social = createSocial()
  const accounts = new Map<string, Account>()
  const account = (token: string): Account => {
    if (!accounts.has(token)) accounts.set(token, { id: social.world.newId('user'), token })
    return accounts.get(token)!
  }
  account(COMPANION_TOKEN)
  if (withCompany) keepCompany(social)

  const service = await startPracticeService({
    address: COMPANION_ADDRESS,
    identify: (token) => accounts.get(token),
    openRoutes: {
      ...push.openRoutes,
      'POST /v1/register': ({ body }) => {
        if (!/^[\w-]{43}$/.test(body?.credential)) throw refusal(422, 'INVALID', '凭证格式不对')
        return Response.json({ ok: true, userId: account(body.credential).id }, { status: 201 })
      },
    },
    routes: {
      ...push.routes,
      ...perAccount(createEmotionRoutes),
      ...perAccount(createStarMapRoutes),
      ...social.routes,
    },
  })
  return { ...service, account, social }
}
