import { plainWriting } from './minor-words-rules'

/**
 * Every number becomes a sign for what it can mean: T a small child's age, C a pupil's, Y is 18, A an adult's, E and L a
 * year before and since which nobody, or everybody, born then is a minor, B anything else. 十六, 16, sixteen and 拾陆
 * are one sign from then on.
 */

const DIGITS = '零一二三四五六七八九'
const TENS = { 十: 10, 百: 100, 千: 1000, 万: 10_000 }
const ENGLISH =
  'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(
    ' ',
  )

/** 十六七 is 16. */
const readNumeral = (numeral: string): number => {
  let sum = 0
  let digit = 0
  for (const sign of numeral.replace(/两/g, '二').replace(/〇/g, '零')) {
    const tens = TENS[sign as keyof typeof TENS]
    if (tens) sum += (digit || 1) * tens
    digit = tens ? 0 : digit || DIGITS.indexOf(sign)
  }
  return sum + digit
}

const markOf = (value: number): string => {
  if (value > 150) return value >= 1900 && value < 2100 ? (value < new Date().getFullYear() - 18 ? 'E' : 'L') : 'B'
  return value < 10 ? 'T' : value < 18 ? 'C' : value === 18 ? 'Y' : 'A'
}

const NUMERAL =
  /[零一二两三四五六七八九]?[十百千万][零〇一二两三四五六七八九十百千万]*(?:[几多来余](?=岁))?|[一二两三四五六七八九]{1,2}(?=周?岁|年级)/g
const ENGLISH_NUMBER = new RegExp(`\\b(?:${ENGLISH.join('|')})\\b`, 'g')
/** twenty-six, sixty: an adult's, whichever it is. */
const ENGLISH_TENS = new RegExp(
  `\\b(?:twen|thir|for|fif|six|seven|eigh|nine)ty(?:[ -](?:${ENGLISH.slice(1, 10).join('|')}))?\\b`,
  'g',
)

/**
 * 02年的 is an adult, where a clause begins so: elsewhere it may be a child's idol. 09年 stays as it is, since
 * 09年生了老大 tells of a mother.
 */
const SHORT_YEAR = /((?:^|[,:])(?:我|本人)?是?)(0\d)(?=年(?:出?生|的(?:[男女]生|(?![\u4e00-\u9fa5]))))/gm

/** 拾陆, but not 收拾. */
const NO_TEN = /(^|[^壹贰叁肆伍陆柒捌玖])拾(?![壹贰叁肆伍陆柒捌玖岁歲])/g

const mark = (text: string): string =>
  plainWriting(text.replace(NO_TEN, '$1捡'))
    .replace(/(^|\n)[ *#>-]*\d{1,2}[.、)] ?(?=\D|\d\d[^\d.])/g, '$1')
    .replace(/\(1\)[\s\S]*/, (list) => list.replace(/\(\d\d?\)/g, ','))
    .replace(/十分(?![钟之])/g, '很')
    .replace(/十(?=\d)/g, '1')
    .replace(/ (?=岁)/g, '')
    .replace(SHORT_YEAR, (all, lead, year) => (markOf(2000 + Number(year)) === 'E' ? `${lead}E` : all))
    .replace(NUMERAL, (numeral) => String(readNumeral(numeral)))
    .replace(/\b(?:hundred|thousand)\b(?: and [a-z]+)?/g, '200')
    .replace(ENGLISH_TENS, '30')
    .replace(ENGLISH_NUMBER, (word) => String(ENGLISH.indexOf(word)))
    .replace(/\d+(?:,\d{3})*(?:\.\d+)?/g, (digits) => markOf(Number(digits.replace(/,/g, ''))))

/** One text is read in several ways, one after the other. */
let last = { text: '', marked: '' }

/** Takes any writing. */
export const withMarks = (text: string): string => {
  if (last.text !== text) last = { text, marked: mark(text) }
  return last.marked
}
