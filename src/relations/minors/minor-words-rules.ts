/** A row of a table that recognises something: a regular expression, an example that the tests run, and why. */
export type Row = readonly [sign: string, example: string, why: string]

export const anyOf = (rows: readonly Row[]): string => `(?:${rows.map(([sign]) => sign).join('|')})`

/** Traditional and Japanese signs, and the numerals of cheques. */
const VARIANTS =
  '歲歳齡齢級國學讀滿兒紀媽爺書課業園車門給離還剛準備壹贰貳叁參肆伍陆柒捌玖拾’萬專兩個為爲麼樂習買於產親從們會養內寫衝幾別劇動單歷號聽員週團場聲頭孫實對導層師帶廣開張當後態總戰戶護換數無時機條來夢樓歡畢氣沒點熱愛貓現畫監種細經職補裝見規覺認記講設識詞話語說請輔邊過進遠鄰裡裏鐘錢長問間隊際陸領飯飾馬罵騙係電廳緊'
const PLAIN =
  "岁岁龄龄级国学读满儿纪妈爷书课业园车门给离还刚准备一二二三参四五六七八九十'万专两个为为么乐习买于产亲从们会养内写冲几别剧动单历号听员周团场声头孙实对导层师带广开张当后态总战户护换数无时机条来梦楼欢毕气没点热爱猫现画监种细经职补装见规觉认记讲设识词话语说请辅边过进远邻里里钟钱长问间队际陆领饭饰马骂骗系电厅紧"
const VARIANT = new RegExp(`[${VARIANTS}]`, 'g')

/** 廿三, 一十四, 二十有八; 十有八九 is no number. */
const OLD_NUMERAL =
  /廿|卅|([一二三四五六七八九]?十)有(?=[一二三四五六七八九](?![一二三四五六七八九]))|一十(?=[一二三四五六七八九])/g
const OLD_TENS: Record<string, string> = { 廿: '二十', 卅: '三十', 一十: '十' }

/** One way of writing for everything: lower case, narrow punctuation, without the signs that nobody sees. */
export const plainWriting = (text: string): string =>
  text
    .replace(/[¼½¾]/g, '')
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[\u00ad\u200b-\u200f\u2060\ufeff]|\ufe0f|\u20e3/g, '')
    .replace(/\s{2,}/g, (gap) => (gap.includes('\n') ? '\n' : ' '))
    .replace(VARIANT, (sign) => PLAIN.charAt(VARIANTS.indexOf(sign)))
    .replace(OLD_NUMERAL, (old, tens = old) => OLD_TENS[tens] ?? tens)
