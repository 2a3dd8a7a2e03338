import type { Wish } from './phone/phone-wishes'

export const VOICE_WISHES: Wish[] = [
  {
    message: /语音(?:朋友圈|动态)|用语音发.{0,2}朋友圈/,
    tool: 'post_moment',
    args: () => ({ content: '今天不打字了，说给你听：晚风很好。', asVoice: true }),
    done: (result) => (result.includes('语音动态') ? '发好了，记得点开听。' : '声音没录上，先写下来了。'),
  },
  {
    message: /发.{0,4}语音|语音条|想听你的?声音|voice message/i,
    tool: 'send_voice_message',
    args: (message) =>
      /英文|英语|voice message/i.test(message)
        ? { text: 'I am right here. Take your time.', chineseTranslation: '我就在这里，你慢慢来。' }
        : { text: '听得到吗？我就在这里，哪儿也没去。' },
    done: () => '想听的时候，随时点开。',
  },
]
