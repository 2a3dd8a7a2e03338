import { isFloralHomeOn } from '../../../ui/floral-home'
import { phone } from '../../../ui/phone'
import { type ChatLook, chatLookOf } from '../../chat-look-rules'

/** As the page wears it now. */
export const chatLook = (): ChatLook => {
  const { theme = '', chatTheme = '' } = document.body.dataset
  return chatLookOf({ platform: phone().platform, floral: isFloralHomeOn(), theme, chatTheme })
}
