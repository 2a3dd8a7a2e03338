import { render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { selectElement, writeText } from '#src/ui/elements'
import { userPictureHtml } from '#src/ui/pictures/avatar'

const greetingOf = (hour: number): string =>
  hour < 6 ? '夜深了' : hour < 12 ? '早上好' : hour < 18 ? '下午好' : '晚上好'

/** The user's own face and name, wherever the home shows them. */
export const showUser = (): void => {
  const { userProfile } = agent().getSettings()
  const name = userProfile.name.trim() || '你'
  for (const id of ['home-ear-user-avatar', 'home-user-entry-avatar']) {
    const place = selectElement(`#${id}`)
    if (place) render(userPictureHtml(), place)
  }
  writeText('home-ear-greeting', `${greetingOf(new Date().getHours())}，${name}`)
  writeText('home-user-entry-name', name)
}
