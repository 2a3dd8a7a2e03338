import { nothing } from 'lit-html'
import { until } from 'lit-html/directives/until.js'
import { agent } from '../agent'

const ADDRESS = /^(?:data:|https?:|blob:|capacitor:|\/)/i

/** The `src` of a picture or a voice of a message: long ones are files of the phone, kept by their paths. */
export const mediaSource = (stored: string) => {
  if (ADDRESS.test(stored)) return stored
  return until(
    agent()
      .resolveChatImageUrl(stored)
      .then((address) => address || stored),
    nothing,
  )
}
