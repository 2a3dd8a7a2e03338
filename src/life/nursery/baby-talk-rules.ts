import { anyOf, plainWriting, type Row } from '#src/relations/minors/minor-words-rules'
import type { Baby } from '../types'

/**
 * Whether people talk of the home's child. Its name and the words for a child say so. 宝宝 alone may be what lovers
 * call one another: it is, where somebody is addressed so and nothing beside it speaks of a child. In doubt it is the
 * child; that costs an adult feature for a few messages. The tests hold every row to its example.
 */

type Named = Pick<Baby, 'name'>

const IS_CHILD =
  /当[了上]?[爸妈爹]|孩子|小孩|娃|婴儿|儿子|女儿|闺女|囡|咱们?家的?小|奶瓶|喂[完了过]?奶|拍嗝|奶粉|冲奶|哄[他她它]?睡|尿布|尿不湿|辅食|摇篮|育儿/

/** What makes a child of 宝宝, whoever else is called so. */
// biome-ignore format: a row is a line
export const SIGNS_OF_CHILD: readonly Row[] = [
  ['[爸妈乖哭]|[吃喝]奶(?!茶)|满月|疫苗', '宝宝，妈妈来了', 'said to a child, or of one'],
  ['(?:我们|咱们?|家|our|the) ?的?宝宝', '宝宝，我们的宝宝真可爱', 'it belongs to both'],
  ['[给带喂哄陪看抱亲摸]着?宝宝', '宝宝，抱抱宝宝', 'it is minded, or touched'],
  ['宝宝[你我]?[来先去在]?[喂哄抱带看](?!.?我)', '宝宝你抱一会儿', 'the same, the other way round'],
  ['宝宝(?:呢|[刚又还在也]*[睡醒饿尿拉]|会[笑翻坐爬走叫说])', '宝宝，宝宝醒了', 'what a baby does'],
]

const BEGIN = '(?:^|[^\\w\\u4e00-\\u9fa5])'
const END = '(?![\\w\\u4e00-\\u9fa5])'

// biome-ignore format: a row is a line
export const ENDEARMENTS: readonly Row[] = [
  [`${BEGIN}宝宝${END}`, '宝宝，我到家了', 'stands alone'],
  ['宝宝(?:[你您]|我[好想爱要])', '宝宝你在干嘛', 'speaks on to the other'],
  [`(?:[你您好安谢油吗吧呢呀啊哦嘛啦]|[^有生看]了)宝宝${END}`, '想你了宝宝', 'ends what is said to the other'],
  ['[你我]是[你我]的宝宝|叫[你我]宝宝', '我是你的宝宝', 'says who is called so'],
]

const IS_OF_CHILD = new RegExp(anyOf(SIGNS_OF_CHILD))
const IS_ENDEARMENT = new RegExp(anyOf(ENDEARMENTS))

const withOneWord = (text: string): string => plainWriting(text).replace(/宝贝|崽崽?|\bbaby\b/g, '宝宝')

/** `talk` is what was said lately, by both. */
export const isTalkOfChild = (talk: string, babies: Named[]): boolean => {
  if (!babies.length) return false
  const words = withOneWord(talk)
  const names = babies.map(({ name }) => withOneWord(name)).filter((name) => !'宝宝'.includes(name))
  if (IS_CHILD.test(words) || names.some((name) => words.includes(name))) return true
  return words.includes('宝宝') && (IS_OF_CHILD.test(words) || !IS_ENDEARMENT.test(words))
}
