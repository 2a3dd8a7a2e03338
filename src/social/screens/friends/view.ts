import type { Settings, SettingsPatch } from '#src/runtime/types'
import type { agent } from '#src/ui/agent'

export type SocialClient = Awaited<ReturnType<NonNullable<ReturnType<typeof agent>['createSocialClient']>>>

export type SocialTab = 'friends' | 'characters' | 'requests' | 'groups' | 'me' | 'profile'

/** What the parts of the friends screen share. */
export interface View {
  readonly client: SocialClient
  /** As they were at the opening, or at the last `save`. */
  settings(): Settings
  save(patch: SettingsPatch): Promise<void>
  /** What stands in each field, by its name. It outlasts a lost connection. */
  readonly typed: Map<string, string>
  draw(): void
  showTab(tab: SocialTab): void
  /** A word in the status line, for a moment. */
  tell(text: string): void
}
