import { type ArchiveMemory, type ArchiveThread, type ChatArchive, formatStamp } from './archive-rules'

const memoryLine = ({ characterName, content, source, createdAt }: ArchiveMemory): string =>
  `- **${characterName}**：${content}\u3000_（${source}，${formatStamp(createdAt)}）_`

export const timeInBrackets = (time: string): string => time && `（${time}）`

const threadParagraphs = ({ title, createdAt, updatedAt, messages }: ArchiveThread): string[] => [
  `### ${title}`,
  `_${formatStamp(createdAt)} ～ ${formatStamp(updatedAt)} · ${messages.length} 条_`,
  ...messages.map(({ who, time, text }) => `**${who}**${timeInBrackets(time)}：${text.replace(/\r?\n/g, '  \n')}`),
]

export const buildMarkdown = ({ generatedAt, counts, memories, threads }: ChatArchive): string => {
  const keyOf = ({ kind, characterName }: ArchiveThread) => `${kind}｜${characterName}`
  const paragraphs = [
    '# vemo 聊天记录归档',
    `导出时间：${formatStamp(generatedAt)}\n角色 ${counts.characters} 个 · 对话 ${counts.threads} 段 · 消息 ${counts.messages} 条 · 长期记忆 ${counts.memories} 条`,
    ...(memories.length ? ['## 长期记忆', memories.map(memoryLine).join('\n')] : []),
    ...[...new Set(threads.map(keyOf))].flatMap((key) => [
      `## ${key}`,
      ...threads.filter((thread) => keyOf(thread) === key).flatMap(threadParagraphs),
    ]),
  ]
  return `${paragraphs.join('\n\n')}\n`
}
