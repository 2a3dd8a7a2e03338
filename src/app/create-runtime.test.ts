import { expect, test } from 'vitest'
import type { Phone } from '#src/platform/phone'
import { createRuntime } from './create-runtime'

const phone = { clock: { now: () => 1_700_000_000_000 }, random: () => 0.5 } as Phone

test('services reach one another once all are made', () => {
  expect(createRuntime(phone).newId()).toMatch(/^[0-9a-z]{14}$/)
})
