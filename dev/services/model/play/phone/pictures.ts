import type { Answer, Question } from '../../answer'

const call = (name: string, args: object): Answer => ({ toolCalls: [{ name, arguments: args }] })

interface PictureWish {
  message: RegExp
  use(imageId: string): Answer
  done: string
}

const usedAs = (action: string) => (imageId: string) => call('use_library_image', { imageId, action })

const WISHES: PictureWish[] = [
  {
    message: /贴纸|贴[一到进在].*手[账帐]|手[账帐].*贴/,
    use: (imageId) =>
      call('journal_add_sticker', {
        target: 'cover',
        y: 45,
        ...(imageId ? { imageId, frame: 'photo' } : { stickerType: 'heart' }),
      }),
    done: '贴在手账的封面上了，歪了你就挪一挪。',
  },
  { message: /背景/, use: usedAs('background'), done: '换好了，这样每次说话都看得见它。' },
  { message: /表情/, use: usedAs('sticker'), done: '收进表情包了，以后拿它堵你的嘴。' },
  { message: /图库|发.{0,2}张(?:图|照片)/, use: usedAs('send'), done: '这张，我一直留着。' },
]

const NO_PICTURE = '图库还空着呢，先发我一张吧。'

/** Where the prompt offers markers, the last picture of its list is worn. */
const wear = ({ system }: Question, message: string): Answer | undefined => {
  const kind = /换.*头像|头像.*换/.test(message) ? 'avatar' : /换.*背景|背景.*换/.test(message) && 'bg'
  if (!kind || !system.includes('【换聊天背景和头像】')) return
  const code = system.match(/^[CG]\d+(?=：)/gm)?.pop()
  return { text: code ? `就用这张了。[[set_${kind}:${code}]]\n好看吗？` : NO_PICTURE }
}

/** Looks into its library first, and then uses the first picture there as it was asked to. */
export const playPictures = (question: Question, message: string): Answer | undefined => {
  const worn = wear(question, message)
  if (worn) return worn
  const wish = WISHES.find((one) => one.message.test(message))
  if (!wish || !question.tools.some(({ name }) => name === 'image_library')) return
  const last = question.toolResults.at(-1)
  if (last === undefined) return call('image_library', {})
  if (last.includes('"error"')) return
  if (!last.includes('"nextOffset"')) return { text: wish.done }
  const imageId = last.match(/"id":\s*"([^"]+)/)?.[1] ?? ''
  return imageId || wish === WISHES[0] ? wish.use(imageId) : { text: NO_PICTURE }
}
