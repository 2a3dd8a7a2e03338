import { test } from 'vitest'
import { expectNothingStoredLost } from '#dev/phone/lasting-use'

test('android: when the power goes in the middle of a call, nothing stored is lost', () =>
  expectNothingStoredLost('android', 0.5))
