import { expect, test } from 'vitest'
import { createDictationWriter } from './dictation-rules'
import { cloneProblem, minimaxVoicesIn } from './minimax-voice-rules'
import { decodePcm16, downsampleTo16k, encodeWav, pcm16Base64, resampleTo16k } from './pcm-rules'
import { cutSentences, speechTextFor } from './speech-text-rules'

test.each([
  ['Good night.\n中文：晚安。', 'zh', '晚安。'],
  ['Good night.\n中文：晚安。', 'en', 'Good night.'],
  ['Good night.\n译文（意译）: 晚安。', 'auto', 'Good night.'],
  ['OK，我马上来。', 'auto', 'OK，我马上来。'],
  ['中文：晚安。', 'auto', '晚安。'],
  ['晚安。', 'en', ''],
  ['看 ```\na = "中文：1"\n``` 和 https://a.b/c-d **吧**', 'auto', '看 ，代码部分略过， 和 一个链接 吧'],
  ['外面-5℃，3~5天都这样，2026-03-10 ~~才~~ 转暖', 'auto', '外面-5℃，3~5天都这样，2026-03-10 才 转暖'],
  ['过来[[express_affectionate_action: kiss]]', 'auto', '过来'],
  ['换回来了[[undo_home]]', 'auto', '换回来了'],
  ['好呀😊明天见，带上1️⃣把伞👍🏻❤️', 'auto', '好呀 明天见，带上1 把伞'],
  ['©2026，25℃☀️', 'auto', '©2026，25℃'],
  ['😂！', 'auto', ''],
] as const)('of %j in %s is spoken %j', (text, language, spoken) => {
  expect(speechTextFor(text, language)).toBe(spoken)
})

test('a long run is cut after a late comma or 61 characters, never inside a link or an emoji', () => {
  const firstLength = (text: string) => cutSentences(text).sentences[0]?.length
  const run = (count: number) => '长'.repeat(count)
  expect(cutSentences('好。。是！  \n再')).toEqual({ sentences: ['好。。', '是！'], rest: '再' })
  expect(cutSentences('好。[[design_home:先放照片。再放日记]]。嗯').sentences).toEqual([
    '好。',
    '[[design_home:先放照片。再放日记]]。',
  ])
  expect(cutSentences('好。[[design_home:先放照片。再').rest).toBe('[[design_home:先放照片。再')
  expect(firstLength(run(90))).toBeUndefined()
  expect(firstLength(run(150))).toBe(61)
  expect(firstLength(`${run(70)}，${run(30)}`)).toBe(71)
  expect(firstLength(`${run(60)}😀${run(40)}`)).toBe(60)
  expect(firstLength(`${run(50)}https://a.b/${'c'.repeat(40)}`)).toBe(50)
  expect(firstLength(`\`\`\`${'a.b\n'.repeat(40)}`)).toBeUndefined()
})

test('dictation replaces only its own words', () => {
  const write = createDictationWriter()
  expect(write('先写的', '今天', false)).toBe('先写的今天')
  expect(write('先写的今天，又写的', '今天下雨', false)).toBe('先写的今天下雨，又写的')
  expect(write('前先写的今天下雨', '今天下雨了', false)).toBe('前先写的今天下雨了')
  expect(write('全改了', '今天下雨了吗', false)).toBe('全改了')
  expect(write('全改了', '', true)).toBe('全改了')
  expect(write('全改了', '今天下雨了吗？', true)).toBe('全改了今天下雨了吗？')
})

test('a sentence corrected in a pause of the dictation does not come back', () => {
  const write = createDictationWriter()
  expect(write('', '今天下雨', true)).toBe('今天下雨')
  expect(write('明天下雨，', '今天下雨记得带伞', true)).toBe('明天下雨，记得带伞')
  expect(write('明天下雨，记得带伞', '今天下雨记得带伞好吗', false)).toBe('明天下雨，记得带伞好吗')
})

test('sound comes to 16 kHz and into 16 bits', () => {
  const samples = (...values: number[]) => new Float32Array(values)
  expect([...resampleTo16k(samples(0, 1, 2, 3, 4), 48_000)]).toEqual([1, 3.5])
  expect([...downsampleTo16k(samples(0, 1, 2, 3, 4), 48_000)]).toEqual([1])
  expect([...resampleTo16k(samples(0, 1), 8000)]).toEqual([0, 0.5, 1, 1])
  const base64 = pcm16Base64(samples(-2, -0.5, 2))
  expect(Buffer.from(base64, 'base64').toString('hex')).toBe('008000c0ff7f')
  expect([...decodePcm16(base64)]).toEqual([-1, -0.5, 32_767 / 32_768])
  const wav = Buffer.from(encodeWav(new Float32Array(16_000)))
  expect([wav.length, wav.readUInt32LE(4)]).toEqual([32_044, 32_036])
})

test('the voices of an account are read in every form the service has', () => {
  const systemVoices = [{ voice_id: ' a ', voice_name: '夜', description: ['低', '', '慢'] }, {}, null, 'b']
  const designedVoices = [{ voiceId: 'c', name: '晨', voice_description: '亮' }]
  expect(minimaxVoicesIn({ systemVoices, clonedVoices: 'none', designedVoices })).toEqual([
    { id: 'a', type: 'system', name: '夜', description: '低 · 慢' },
    { id: 'b', type: 'system', name: '音色 4', description: '' },
    { id: 'c', type: 'generation', name: '晨', description: '亮' },
  ])
})

test('a voice is cloned only from a small recording, under a valid id, with consent', () => {
  const file = { size: 1 }
  expect(cloneProblem(file, 'ab-cdefg', true)).toBe('')
  for (const id of ['ab_cdef', 'abcdefg_', '1abcdefgh', 'a'.repeat(257)]) {
    expect(cloneProblem(file, id, true)).toMatch(/^Voice ID/)
  }
  expect(cloneProblem({ size: 21 * 2 ** 20 }, '', false)).toBe('音频不能超过 20MB。')
  expect(cloneProblem(file, 'ab-cdefg', false)).toMatch(/授权/)
})
