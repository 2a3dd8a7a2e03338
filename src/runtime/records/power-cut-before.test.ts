import { test } from 'vitest'
import { expectNothingStoredLost } from '#dev/phone/lasting-use'

test.each(['android', 'ios'] as const)('%s: when the power goes before a call, nothing stored is lost', (platform) =>
  expectNothingStoredLost(platform, 0),
)
