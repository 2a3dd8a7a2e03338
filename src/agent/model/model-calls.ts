import type { ProviderConfig, RoleProfile } from '../../runtime/types'
import type { CallMessage, ModelCallOptions, ModelReply } from '../types'

/** Every model call of the app goes through these. */
export interface Models {
  /** One answer, with the tool loop; no retries and no time limit beyond the caller's signal. */
  askModel(
    system: string,
    messages: CallMessage[],
    sessionKey?: string,
    options?: ModelCallOptions,
  ): Promise<ModelReply>
  streamModel(
    system: string,
    messages: CallMessage[],
    sessionKey?: string,
    options?: ModelCallOptions,
  ): Promise<ModelReply>
  /** `streamModel`; on Android the reply's hidden desire tag is taken out and applied. */
  streamWithDesireTag(
    system: string,
    messages: CallMessage[],
    sessionKey?: string,
    options?: ModelCallOptions,
  ): Promise<ModelReply>
  /** One user text sent as that role, with its own model service and, if named, its tools. */
  askAsCharacter(
    role: RoleProfile,
    system: string,
    text: string,
    sessionKey: string,
    options?: { signal?: AbortSignal; image?: string; allowedToolNames?: string[] },
  ): Promise<ModelReply>
  testProvider(fields?: Partial<ProviderConfig>): Promise<string>
  listModels(provider: Pick<ProviderConfig, 'type' | 'baseUrl' | 'apiKey'>): Promise<string[]>
}
