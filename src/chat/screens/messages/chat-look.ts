import { phone } from '#src/ui/phone'
import { isFloralHomeOn } from '#src/ui/stored/floral-home'
import { type ChatLook, chatLookOf } from '../../history/chat-look-rules'

/** As the page wears it now. */
export const chatLook = (): ChatLook => {
  const { theme = '', chatTheme = '' } = document.body.dataset
  return chatLookOf({ platform: phone().platform, floral: isFloralHomeOn(), theme, chatTheme })
}
