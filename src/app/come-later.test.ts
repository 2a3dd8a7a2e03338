import { expect, test } from 'vitest'
import type { Runtime } from '#src/runtime/runtime'
import { comeLater } from './come-later'

test('a call can be stopped while its service is still being loaded', async () => {
  const { askModel } = comeLater(() => new Promise(() => {})).models({} as Runtime)
  const stopping = new AbortController()
  const answer = askModel('', [], '', { signal: stopping.signal })
  stopping.abort(new Error('已停止'))
  await expect(answer).rejects.toThrow('已停止')
})
