import type { CityPlace, ResidenceKindId } from '../types'

/** The town is made up: one square picture, tied to no real place. Points are in percent of it, y downwards. */

export const CITY_DISTRICTS = [
  { id: 'daily', label: '日常街区', tagline: '街角有熟悉的烟火', x: 25, y: 40 },
  { id: 'food', label: '吃喝小巷', tagline: '把今天慢慢吃完', x: 57, y: 56 },
  { id: 'play', label: '运动娱乐', tagline: '留一点时间给快乐', x: 24, y: 20 },
  { id: 'home', label: '生活街区', tagline: '总有一盏灯等你', x: 31, y: 75 },
  { id: 'romance', label: '海风与心动', tagline: '故事发生的地方', x: 81, y: 65 },
  { id: 'hidden', label: '未见之境', tagline: '等关系与故事慢慢展开', x: 84, y: 19 },
] as const

type DistrictId = (typeof CITY_DISTRICTS)[number]['id']
type PlaceRow = [id: string, name: string, icon: string, x: number, y: number]

const DISTRICT_PLACES: Record<DistrictId, PlaceRow[]> = {
  daily: [
    ['cafe', '咖啡厅', '☕', 7, 37],
    ['convenience', '便利店', '▣', 23, 46],
    ['market', '超市', '🛒', 28, 34],
    ['office', '公司', '▥', 34, 40],
    ['bus', '公交站', '🚏', 31, 47],
    ['metro', '地铁站', 'Ⓜ', 41, 46],
    ['hair', '理发店', '✂', 18, 45],
    ['pharmacy', '药店', '✚', 13, 51],
    ['pet', '宠物店', '🐾', 8, 45],
    ['flowers', '花店', '✿', 15, 34],
    ['books', '书店', '▤', 23, 39],
    ['parcel', '快递站', '▧', 38, 51],
  ],
  food: [
    ['ramen', '拉面馆', '🍜', 43, 50],
    ['bbq', '烧烤摊', '♨', 49, 56],
    ['tea', '奶茶店', '🧋', 56, 53],
    ['dessert', '甜品店', '🍰', 63, 55],
    ['hotpot', '火锅店', '♨', 46, 62],
    ['diner', '深夜食堂', '◒', 74, 58],
    ['breakfast', '早餐铺', '☀', 59, 62],
    ['bar', '酒吧', '🍸', 71, 50],
    ['izakaya', '居酒屋', '🏮', 67, 62],
  ],
  play: [
    ['stadium', '体育馆', '◈', 7, 14],
    ['basketball', '篮球场', '🏀', 10, 7],
    ['pool', '游泳池', '≈', 11, 22],
    ['cinema', '电影院', '▸', 24, 21],
    ['arcade', '游戏厅', '🎮', 33, 25],
    ['ktv', 'KTV', '♫', 30, 31],
    ['billiards', '台球厅', '⑧', 18, 27],
    ['escape', '密室逃脱', '⚿', 41, 27],
    ['catcafe', '猫咖', '🐈', 13, 30],
    ['boardgames', '桌游吧', '⚄', 23, 30],
    ['park', '公园', '♧', 23, 9],
    ['wheel', '摩天轮', '☼', 32, 13],
  ],
  home: [
    ['user-home', '我的家', '⌂', 7, 60],
    ['laundry', '洗衣店', '◉', 25, 79],
    ['gym', '健身房', '↔', 59, 85],
    ['hospital', '医院', '✚', 37, 80],
    ['bank', '银行', '▥', 48, 83],
  ],
  romance: [
    ['roof', '天台', '☾', 33, 61],
    ['beach', '海边', '≈', 68, 84],
    ['gazebo', '湖边小亭子', '⌂', 81, 39],
    ['sakura', '樱花路', '❀', 69, 43],
    ['nightmarket', '夜市', '🏮', 56, 68],
    ['lighthouse', '灯塔', '♜', 92, 67],
    ['observatory', '天文台', '✧', 74, 6],
    ['skydeck', '摩天大楼观景台', '▥', 39, 35],
  ],
  hidden: [
    ['hotel', '酒店', '⌂', 92, 52],
    ['private-cinema', '私人影院', '▸', 83, 55],
    ['hotspring', '温泉', '♨', 84, 19],
    ['camp', '露营地', '△', 94, 22],
    ['secret-beach', '无人沙滩', '≈', 15, 89],
  ],
}

export const CITY_PLACES: readonly CityPlace[] = CITY_DISTRICTS.flatMap(({ id: district }) =>
  DISTRICT_PLACES[district].map(([id, name, icon, x, y]) => ({
    id,
    name,
    icon,
    district,
    x,
    y,
    locked: district === 'hidden',
  })),
)

export interface ResidenceKind {
  id: ResidenceKindId
  name: string
  type: string
  icon: string
  description: string
}

/** The order counts: a role's kind comes from its id. */
export const RESIDENCE_KINDS: readonly ResidenceKind[] = [
  {
    id: 'bay',
    name: '澜屿海湾',
    type: '海湾公寓',
    icon: '≈',
    description: '面海的落地窗、宽阔露台，晚风把潮声送进客厅。',
  },
  {
    id: 'hillside',
    name: '云栖半山',
    type: '半山别墅',
    icon: '⌂',
    description: '沿山而建的独栋别墅，私人庭院与泳池藏在树影里。',
  },
  {
    id: 'lake',
    name: '镜湖庄园',
    type: '湖畔庄园',
    icon: '♧',
    description: '临湖花园、拱廊与温室，散步的小径一直通向水边。',
  },
  {
    id: 'penthouse',
    name: '星穹公馆',
    type: '云端顶层',
    icon: '✧',
    description: '挑高客厅与环景玻璃，整座城的灯火铺在脚下。',
  },
]

/** Where roles live, in the order of the roster: free spots between the places. */
export const HOME_POINTS: readonly (readonly [x: number, y: number])[] = [
  [10, 68],
  [44, 69],
  [62, 70],
  [3, 76],
  [8, 78],
  [52, 75],
  [14, 63],
  [18, 63],
  [22, 63],
  [26, 63],
  [38, 63],
  [42, 63],
  [50, 63],
  [54, 63],
  [30, 66],
  [34, 66],
  [14, 69],
  [18, 69],
  [22, 69],
  [26, 69],
  [38, 69],
  [50, 69],
  [30, 72],
  [34, 72],
  [58, 72],
  [14, 75],
  [18, 75],
  [22, 75],
  [26, 75],
  [38, 75],
  [42, 75],
  [46, 75],
]

/** How many places with shared memories open a hidden place to a role. */
export const HIDDEN_PLACE_UNLOCKS: readonly { placeId: string; count: number }[] = [
  { placeId: 'private-cinema', count: 1 },
  { placeId: 'camp', count: 1 },
  { placeId: 'hotspring', count: 3 },
  { placeId: 'hotel', count: 5 },
  { placeId: 'secret-beach', count: 5 },
]
