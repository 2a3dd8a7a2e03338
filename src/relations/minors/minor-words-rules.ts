/** A row of a table that recognises something: a regular expression, an example that the tests run, and why. */
export type Row = readonly [sign: string, example: string, why: string]

export const anyOf = (rows: readonly Row[]): string => `(?:${rows.map(([sign]) => sign).join('|')})`

/** Traditional and Japanese signs, and the numerals of cheques. */
const VARIANTS =
  '歲歳齡齢級國學讀滿兒紀媽爺書課業園車門許讓給離還剛將準備壹贰貳叁參肆伍陆柒捌玖拾’萬專兩個為爲麼樂習鄉買於產親從們會體傘養內寫軍衝幾別劇辦動單華歷壓雙發變號嗎聽員週團場聲夠頭誇孫寶實宮對導層師帶廣開張彈強當後態總戀惱戰戶護報換攝數斷無時曬術機條來夢樓歡畢氣沒遊點煩熱愛狀獨豬貓環現畫監種稱穩筆簽籃細組終經結績罰職聯腦節營蟲補裝見規覺計認討訓記講設證識詞試詩話語說請談資賽轉輔邊過運進遠選鄰裡裏鐘錢錯長問間隊際陸隨預領題飯飾馬罵驗騙雞龍龜係網電視齒廳緊蘿嬰頑'
const PLAIN =
  "岁岁龄龄级国学读满儿纪妈爷书课业园车门许让给离还刚将准备一二二三参四五六七八九十'万专两个为为么乐习乡买于产亲从们会体伞养内写军冲几别剧办动单华历压双发变号吗听员周团场声够头夸孙宝实宫对导层师带广开张弹强当后态总恋恼战户护报换摄数断无时晒术机条来梦楼欢毕气没游点烦热爱状独猪猫环现画监种称稳笔签篮细组终经结绩罚职联脑节营虫补装见规觉计认讨训记讲设证识词试诗话语说请谈资赛转辅边过运进远选邻里里钟钱错长问间队际陆随预领题饭饰马骂验骗鸡龙龟系网电视齿厅紧萝婴顽"
const VARIANT = new RegExp(`[${VARIANTS}]`, 'g')

/** 二十有八, but 十有八九 is no number. */
const TEN_AND = /十有(?=[一二三四五六七八九](?![一二三四五六七八九]))/g

/** One way of writing for everything: lower case, narrow punctuation, without the signs that nobody sees. */
export const plainWriting = (text: string): string =>
  text
    .replace(/[¼½¾]/g, '')
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[\u00ad\u200b-\u200f\u2060\ufeff]|\ufe0f|\u20e3/g, '')
    .replace(/\s{2,}/g, (gap) => (gap.includes('\n') ? '\n' : ' '))
    .replace(VARIANT, (sign) => PLAIN.charAt(VARIANTS.indexOf(sign)))
    .replace(/廿/g, '二十')
    .replace(TEN_AND, '十')
