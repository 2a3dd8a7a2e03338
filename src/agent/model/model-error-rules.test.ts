import { expect, test } from 'vitest'
import { refusalError } from './model-error-rules'

test.each([
  [{ error: { message: 'No such key', type: 'auth' } }, 'No such key'],
  [{ error: 'Not Found', status: 404 }, 'Not Found'],
  [[{ error: { message: 'API key not valid' } }], 'API key not valid'],
  [{ code: 20012, message: 'Model does not exist.', data: null }, 'Model does not exist.'],
  [{ code: 401, msg: '令牌已过期' }, '令牌已过期'],
  [{ detail: 'Invalid API Key' }, 'Invalid API Key'],
  [{ object: 'error', message: { detail: [{ loc: ['body'], msg: 'Extra inputs' }] } }, 'Extra inputs'],
  [
    { error: { message: 'Refused', metadata: { raw: '{"error":{"message":"tool_choice: no"}}' } } },
    'Refused: tool_choice: no',
  ],
  [{ error: { message: 'Refused', metadata: { raw: 'Too busy' } } }, 'Refused: Too busy'],
  [undefined, ''],
])('the words of %j', (answer, message) => {
  expect(refusalError(answer).message).toBe(message)
})
