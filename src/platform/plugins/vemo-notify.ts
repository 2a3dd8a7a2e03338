/** The app's own notifications on Android. */
export interface VemoNotifyPlugin {
  /** The picture and the name that a role's notifications show. */
  setAvatar(options: { dataUrl: string; name: string }): Promise<void>
}
