/*
 * Turns chat messages about Notion into tool calls to save, read or search. The last pattern also
 * matches whatever the first two do, so it has to stay last wherever the first match wins.
 */
import { valuesOf, type Wish } from './phone/phone-wishes'

export const NOTION_WISHES: Wish[] = [
  {
    message: /(?:保存|存|写)到\s*notion/i,
    tool: 'notion_create_page',
    args: (message) => ({ title: '聊天里记下的', content: message }),
    done: () => '放进你的 Notion 了。',
  },
  {
    message: /notion\.so\/\S*[0-9a-f]{32}/i,
    tool: 'notion_read_page',
    args: (message) => ({ pageId: message.match(/\S*notion\.so\/[\w-]+/i)?.[0] }),
    done: (result) => `读完「${valuesOf(result, 'title')}」了。`,
  },
  {
    message: /notion/i,
    tool: 'notion_search',
    args: (message) => ({ query: message.match(/「(.+?)」/)?.[1] ?? '' }),
    done: (result) => `我看得到这些：${valuesOf(result, 'title').join('、') || '一页也没有'}。`,
  },
]
