/*
 * Asks a role's model for a message that nobody prompted and returns the trimmed text. The
 * provider type decides path, headers and body. Failures while asking or reading surface as short
 * codes, so callers can tell them apart by message.
 */
import type { HttpFetch } from '#src/platform/phone'
import type { ProactiveProfile } from '#src/platform/plugins/notices/vemo-proactive'

const INSTRUCTION = '（这是一条系统事件，不是用户说的话：对方有一阵没来了。请主动开口，发一条简短的消息。）'

type Writer = Pick<ProactiveProfile, 'provider' | 'system' | 'history'>

/** How whatever writes for a role while the app is closed asks its model. Fails with an error code as its message. */
export const askForUnpromptedText = async (http: HttpFetch, { provider, system, history }: Writer): Promise<string> => {
  const { type, baseUrl, model, apiKey } = provider
  const messages = [...history, { role: 'user', content: INSTRUCTION }]
  // Anthropic's API takes the system prompt as a field of its own and requires max_tokens. The
  // other form puts the prompt first among the messages.
  const [path, key, body] =
    type === 'anthropic'
      ? ['messages', { 'x-api-key': apiKey, 'anthropic-version': '2023-06-01' }, { system, messages, max_tokens: 500 }]
      : [
          'chat/completions',
          { authorization: `Bearer ${apiKey}` },
          { messages: [{ role: 'system', content: system }, ...messages] },
        ]
  // This catch covers only the request itself; a bad status or body gets its own code below.
  const response = await http(`${baseUrl.replace(/\/+$/, '')}/${path}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...(key as object) },
    body: JSON.stringify({ model, ...body }),
    signal: AbortSignal.timeout(60_000),
  }).catch((error) => Promise.reject(new Error(error.name === 'TimeoutError' ? 'timeout' : 'network')))
  if (!response.ok) throw new Error(`http_${response.status}`)
  const reply = await response.json().catch(() => Promise.reject(new Error('invalid_output')))
  // Tries the chat completions shape first, then the last content block. Neither leaves an empty
  // string, which is reported as empty_output.
  const text = `${reply.choices?.[0]?.message?.content ?? reply.content?.at(-1)?.text ?? ''}`.trim()
  if (!text) throw new Error('empty_output')
  return text
}
