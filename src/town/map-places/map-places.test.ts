import { expect, test } from 'vitest'
import { startWithTools } from '#dev/phone/apps/test-tools'
import { createMapPlaceMembers } from './map-places'

const start = async (platform: 'web' | 'android' = 'web') => {
  const app = await startWithTools({ platform })
  return { ...app, places: createMapPlaceMembers(app.rt) }
}

test.each([
  [{ lat: 31.2, lng: 121.4 }, [31.2, 121.4]],
  [{ lat: 90, lng: 190 }, [85, -170]],
  [{ lat: -90, lng: 180 }, [-85, -180]],
  [{ lat: '3.5', lng: -180 }, [3.5, -180]],
  [{ lat: 31.2, lng: '' }, [31.2, null]],
  [{ lat: null, lng: Number.NaN }, [null, null]],
])('a place at %o is kept at %o', async (at, kept) => {
  const { phone, places } = await start()
  const { lat, lng } = await phone.finish(places.addMapPlace({ name: '面馆', ...at }))
  expect([lat, lng]).toEqual(kept)
})

test('a place is changed only where the change makes sense, and a failed save changes nothing', async () => {
  const { rt, phone, places } = await start()
  await expect(places.addMapPlace({ name: '  ' })).rejects.toThrow('地点名字不能为空')
  const { id } = await phone.finish(places.addMapPlace({ name: '面馆', category: '小店', lat: 1, lng: 2 }))
  const changed = await phone.finish(
    places.updateMapPlace(id, { name: ' ', category: 'restaurant', note: ' 靠窗 ', lat: 9, lng: null }),
  )
  expect(changed).toMatchObject({ name: '面馆', category: 'restaurant', note: '靠窗', lat: 1, lng: 2 })
  expect((await phone.finish(places.markMapPlaceVisit(id, ''))).visits[0]?.who).toBe(rt.roles.activeRoleId())
  await expect(places.addMapPlaceImage(id, 'data:image/png;base64,AAAA')).rejects.toThrow('图片读取失败')

  const before = places.listMapPlaces()
  phone.native.fail({ method: 'set', how: 'reject' })
  await expect(phone.finish(places.deleteMapPlace(id))).rejects.toThrow()
  expect(places.listMapPlaces()).toEqual(before)
})

test('on a phone a photo of a place is kept as a file', async () => {
  const { phone, places } = await start('android')
  const { id } = await phone.finish(places.addMapPlace({ name: '面馆' }))
  const { images } = await phone.finish(places.addMapPlaceImage(id, 'data:image/png;base64,AAAA'))
  expect(images).toEqual([expect.stringMatching(/^vemo-chat-images\/media_.*\.png$/)])
})

test('a role adds a place once, and finds it by what people call it', async () => {
  const { rt, phone, use, places } = await start()
  rt.roles.patchCharacter(rt.roles.activeRoleId(), { name: '林' })
  expect(await use('add_map_place', { name: 'Blue 酒吧', category: 'bar' })).toMatchObject({ place: { lat: null } })
  expect(await use('add_map_place', { name: 'Blue 酒吧' })).toMatchObject({ ok: true, duplicated: true })
  for (const place of ['blue 酒吧', '酒吧', '街角的 Blue 酒吧'])
    expect(await use('mark_place_visit', { place })).toMatchObject({ message: '林来过「Blue 酒吧」已记下' })
  await use('mark_place_visit', { place: '海边', who: 'user', note: '看日出' })
  await phone.finish(rt.records.flush())
  expect(places.listMapPlaces().map(({ name, visits }) => [name, visits.map(({ who }) => who)])).toEqual([
    ['Blue 酒吧', ['assistant', 'assistant', 'assistant']],
    ['海边', ['user']],
  ])
})
