import { expect, test } from 'vitest'
import { simulatePhone } from '#dev/phone/simulate-phone'
import { setPhone } from '../phone'
import { createDrafts } from './drafts'
import type { LocalStore } from './local-store'
import { unsentIn } from './unsent'

/** Each call of `begin` is a page that starts when the one before it has died. */
const createPhone = () => {
  const texts = new Map<string, string>()
  const storage = { room: Infinity }
  const store: LocalStore = {
    getItem: (key) => texts.get(key) ?? null,
    setItem(key, value) {
      if (value.length > storage.room) throw new DOMException('full', 'QuotaExceededError')
      texts.set(key, value)
    },
    removeItem: (key) => void texts.delete(key),
  }
  return { texts, storage, begin: () => createDrafts(store) }
}

test('words come back in the next page, each in its place, until they are dropped or their owner goes', () => {
  const { texts, begin } = createPhone()
  const page = begin()
  page.draftPlace('lin', 'chat').keep('今天')
  page.draftPlace('lin', 'role').keep({ name: '林' })
  page.draftPlace('su', 'chat').keep('在吗')
  const next = begin()
  const read = (owner: string, name: string) => next.draftPlace(owner, name).read()
  expect([read('lin', 'chat'), read('lin', 'role'), read('su', 'chat')]).toEqual(['今天', { name: '林' }, '在吗'])
  next.draftPlace('lin', 'chat').drop()
  next.draftPlace('su', 'chat').keep('')
  expect([...texts.values()]).toEqual(['{"role":{"name":"林"}}'])
  next.forget('lin')
  expect([read('lin', 'role'), texts.size]).toEqual([undefined, 0])
})

test('a full storage keeps what it had, and the page all of it', () => {
  const { storage, begin } = createPhone()
  const place = begin().draftPlace('lin', 'chat')
  place.keep('今天')
  storage.room = 20
  const long = '今天'.repeat(20)
  place.keep(long)
  expect([place.read(), begin().draftPlace('lin', 'chat').read()]).toEqual([long, '今天'])
})

test('a message that was on its way when the page died returns once, and never when it was stored', async () => {
  const phone = simulatePhone()
  setPhone(phone)
  const { begin } = createPhone()
  const unsent = () => unsentIn(begin().draftPlace('lin', 'chat'))
  const said = (content: string) => ({ role: 'user', content, createdAt: phone.clock.now() })
  const earlier = said('嗯')
  await phone.advance(1000)

  const page = unsent()
  const endSending = page.beginSending('早')
  page.beginSending('嗯')
  page.keepWords('还有')
  endSending()
  const next = unsent()
  expect([next.words(), next.takeBack([earlier]), next.words()]).toEqual(['还有', true, '嗯\n还有'])
  expect([unsent().takeBack([earlier]), unsent().words()]).toEqual([true, '嗯\n还有'])

  next.beginSending('嗯')
  const last = unsent()
  expect([last.takeBack([earlier, said('嗯')]), last.words(), last.isSending()]).toEqual([false, '', false])

  // What the phone has written down may be older than what was sent.
  last.keepWords('早')
  expect([unsent().takeBack([said('晚安')]), unsent().words()]).toEqual([true, '早'])
  expect([unsent().takeBack([said('早安')]), unsent().words()]).toEqual([true, ''])
})
