/** What the screens keep of a role's phone themselves, beside the wallpaper in its record. */
export const displayCardKey = (roleId: string): string => `vemo_phone_display_${roleId}`

export const cardAlphaKey = (roleId: string): string => `vemo_phone_card_alpha_${roleId}`
