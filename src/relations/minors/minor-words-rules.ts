/** A row of a table that recognises something: a regular expression, an example that the tests run, and why. */
export type Row = readonly [sign: string, example: string, why: string]

export const anyOf = (rows: readonly Row[]): string => `(?:${rows.map(([sign]) => sign).join('|')})`

/** Traditional and Japanese signs, and the numerals of cheques. */
const VARIANTS =
  '歲歳齡齢級國學蘿讀滿兒紀媽爺書課業園車門許讓給離還剛將準備壹贰貳叁參肆伍陆柒捌玖拾’萬專兩嚴喪個為爲麼樂習鄉買亂於產親僅從們價優夥會倫體倆傘黨養內冊寫軍衝況幾憑劃別劇辦動勵單華歷壓縣雙發變葉號嗎聽員週團場墊聲夠頭誇奪奮孫寶實宮對導屆層屬師帶廣慶開張彈強當後徵態總戀惱戰戶撲護報擔擬揀換攝數斷無時曬術機雜條來極檔夢樓歡畢氣沒潑遊漲點燭煩熱愛狀獨豬貓環現畫監種稱穩競筆籤簽籃細組終經結繪統績罰職聯腦藝節營蟲蠟補裝褲見規覺計認討訓議記講設訪證評識詞試詩話語說誦請調談謊資賽趕躍轉輔輟邊過運進遠選鄰釋裡裏鐘錢錯鎮長問間閨隊陰際陸隨預領題飯飾馬罵驗騙雞龍龜係檢網電視齒廳緊'
const PLAIN =
  "岁岁龄龄级国学萝读满儿纪妈爷书课业园车门许让给离还刚将准备一二二三参四五六七八九十'万专两严丧个为为么乐习乡买乱于产亲仅从们价优伙会伦体俩伞党养内册写军冲况几凭划别剧办动励单华历压县双发变叶号吗听员周团场垫声够头夸夺奋孙宝实宫对导届层属师带广庆开张弹强当后征态总恋恼战户扑护报担拟拣换摄数断无时晒术机杂条来极档梦楼欢毕气没泼游涨点烛烦热爱状独猪猫环现画监种称稳竞笔签签篮细组终经结绘统绩罚职联脑艺节营虫蜡补装裤见规觉计认讨训议记讲设访证评识词试诗话语说诵请调谈谎资赛赶跃转辅辍边过运进远选邻释里里钟钱错镇长问间闺队阴际陆随预领题饭饰马骂验骗鸡龙龟系检网电视齿厅紧"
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
