export type PlatformName = 'android' | 'ios' | 'web'

/** What rules are told of the phone, for they cannot ask it. */
export interface PhoneFacts {
  platform: PlatformName
  /** Milliseconds since the epoch. */
  now: number
  timeZone: string
}
