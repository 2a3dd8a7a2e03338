import { placeOf } from '#src/presence/server/server-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import type { ServerUser, SocialAccount } from '../types'
import { readUser } from './reply-rules'
import { sendServerCharacter } from './server-character'
import {
  createRequestIds,
  exchange,
  type SocialMethod,
  type SocialReply,
  type SocialServerConfig,
  sameConnection,
  socialConnection,
  socialPath,
  UNREACHABLE,
} from './social-wire'

/** The social side of the companion server. It exists on Android only; elsewhere it is never configured. */
export interface SocialApi {
  configured(): boolean
  /** The whole reply. A refusal carries its `status`. A change that is tried again is carried out once. */
  request(path: string, method?: SocialMethod, body?: object): Promise<SocialReply>
  /** Empty without a connection. */
  baseUrl(): string
  /** Names the account in what is kept for each one; known without a network, once the server has named it. */
  scope(): string
  me(): Promise<ServerUser>
  /** Sends the role's name, avatar and persona. It comes before whatever names the role on the server. */
  syncCharacter(roleId: string): Promise<void>
}

const REFUSALS: Record<number, string> = {
  401: '登录已失效，请检查令牌',
  403: '暂无权限',
  404: '内容不存在或不可见',
  409: '状态已变更，请刷新',
  422: '请检查内容和可见范围',
}

export const createSocialApi = (rt: Runtime): SocialApi => {
  const requestIds = createRequestIds(rt)
  let seen: SocialServerConfig | null = null
  let account: ServerUser | undefined

  const connection = () => {
    const present = socialConnection(rt)
    if (!sameConnection(present, seen)) {
      seen = present
      account = undefined
      requestIds.clear()
    }
    return present
  }

  const requireSame = (used: SocialServerConfig | null) => {
    if (!sameConnection(connection(), used)) throw new Error('账号已切换，请重试')
  }

  const request: SocialApi['request'] = async (path, method = 'GET', body = {}) => {
    const used = connection()
    if (!used) throw new Error('请先设置服务地址和用户令牌')
    const send = async (sent?: object) => {
      const { ok, status, reply } = await exchange(rt, used, { path, method, body: sent })
      requireSame(used)
      if (status === 401) account = undefined
      if (!ok) throw Object.assign(new Error(REFUSALS[status] ?? UNREACHABLE), { status })
      if (reply.ok !== true) throw new Error('服务器返回无效结果')
      return reply
    }
    return method === 'GET' ? send() : requestIds.send([path, method, body], send)
  }

  const remember = (known: SocialAccount) => {
    const db = rt.records.db()
    if (db.socialAccount?.place === known.place && db.socialAccount.userId === known.userId) return
    db.socialAccount = known
    void logFailure('[social-account]', rt.records.persistDb)
  }

  return {
    configured: () => connection() !== null,
    request,
    baseUrl: () => connection()?.baseUrl ?? '',
    scope: () => {
      const server = connection()
      const known = rt.records.db().socialAccount
      return server && known?.place === placeOf(server) ? `${server.baseUrl}|${known.userId}` : ''
    },
    async me() {
      const server = connection()
      if (account) return account
      const user = readUser(await request('/v1/social/me'))
      account = user
      remember({ place: placeOf(server!), userId: user.userId })
      return user
    },
    async syncCharacter(roleId) {
      const used = connection()
      await sendServerCharacter(rt, roleId, async (card) => {
        requireSame(used)
        await request(socialPath`/v1/characters/${roleId}`, 'PUT', card)
      })
    },
  }
}
