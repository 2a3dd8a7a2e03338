import { inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import { deepClone } from '#src/runtime/basics/clone-rules'
import { shortText } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { CATEGORY_KEYS, findSpokenPlace, newPlace, placeName } from './map-place-rules'
import { storeChange, storePlaces, visitBy } from './map-places'

const text = (description: string) => ({ type: 'string', description })

export const createMapPlaceTools = (rt: Runtime): LocalTool[] => {
  const onTheWeb = { offered: () => rt.phone.platform === 'web', inTurn: 'always' } as const
  return [
    {
      ...onTheWeb,
      name: 'add_map_place',
      title: '添加地图地点',
      description:
        '把一个对你们有意义的地方加进「世界地图」的地点收藏，比如常去的酒吧、约会那晚的餐馆。有名字和类型就够了，位置以后可以在地图上补标。用户会在世界地图的地点列表里看到它。',
      inputSchema: inputSchema(
        {
          name: text('地点的名字，比如“转角那家面馆”'),
          category: { type: 'string', enum: CATEGORY_KEYS, description: '地点的类型' },
          note: text('一两句话：这个地方对你们意味着什么'),
          location: text('用文字说说它在哪里'),
        },
        ['name'],
      ),
      async run({ name, category, note, location }) {
        const places = rt.records.db().mapPlaces
        const known = places.find((place) => place.name === placeName(name))
        if (known) return { ok: true, duplicated: true, place: deepClone(known), message: '这个地点已经在收藏里了' }
        const place = newPlace({ name, category, note, locationText: location }, rt.newId(), rt.phone.clock.now())
        await storePlaces(rt, [...places, place])
        return {
          ok: true,
          place: deepClone(place),
          message: '已加入世界地图的地点收藏（还没有在地图上标位置，用户可以之后补标）',
        }
      },
    },
    {
      ...onTheWeb,
      name: 'mark_place_visit',
      title: '标记来过某地点',
      description:
        '在世界地图的一个地点上记一次到访：是你来过，还是用户来过。名字不用一字不差，会找最接近的；还没有这个地点就新建一个。之后地点上会显示「TA 来过 / 你来过」。',
      inputSchema: inputSchema(
        {
          place: text('地点的名字，会和已有的地点模糊匹配'),
          who: {
            type: 'string',
            enum: ['assistant', 'user'],
            description: '谁来过：assistant 是你，user 是用户；默认是你',
          },
          note: text('关于这一次的一句话'),
        },
        ['place'],
      ),
      async run({ place: spoken, who, note }, { roleId }) {
        const name = placeName(spoken)
        const places = rt.records.db().mapPlaces
        const known = findSpokenPlace(places, name)
        const place = known ?? newPlace({ name }, rt.newId(), rt.phone.clock.now())
        const byUser = who === 'user'
        const visit = visitBy(rt, byUser ? 'user' : 'assistant', shortText(note, 160), byUser ? undefined : roleId)
        const changed = await storeChange(
          rt,
          place,
          { visits: [...place.visits, visit] },
          known ? places : [...places, place],
        )
        return { ok: true, place: changed, message: `${visit.whoName}来过「${place.name}」已记下` }
      },
    },
  ]
}
