import { expect, test } from 'vitest'
import { HARMLESS, loadsFromNet, UNSAFE } from './page-source-rules'

test.each([
  ['<p>一</p><LINK\nrel=preconnect><名:link/>', '<p>一</p><meta\nrel=preconnect><meta/>'],
  ['<iframe srcsrcdocdoc="a">', '<iframe srcmetadoc="a">'],
  ['<lisrcdocnk rel=icon>', '<limetank rel=icon>'],
  ['for (i=0;i<links.length;i++) <linearGradient>', 'for (i=0;i<links.length;i++) <linearGradient>'],
])('what leads out of a page becomes another word: %j', (source, harmless) => {
  expect(source.replace(UNSAFE, HARMLESS)).toBe(harmless)
})

test.each([
  '<img alt="猫" src="https://a.example/1.png">',
  '<script defer src=//a.example/chart.js></script>',
  '<link rel="stylesheet"\n href="https://a.example/a.css">',
  "body { background: url('https://a.example/1.png') }",
  '@import "https://a.example/a.css";',
  '<script type="importmap">{ "imports": { "three": "https://a.example/three.js" } }</script>',
  "import * as d3 from 'https://a.example/d3.js'",
  'picture.src = `https://a.example/1.png`',
])('a page loads something from the net: %s', (source) => expect(loadsFromNet(source)).toBe(true))

test.each([
  '<a href="https://a.example">看看</a>',
  '<svg xmlns="http://www.w3.org/2000/svg"><image href="data:image/png;base64,AAAA//8=" /></svg>',
  "background: url('data:image/svg+xml,<svg xmlns=%22http://www.w3.org/2000/svg%22>')",
  "let src // 图片\nimage.src = '' // 还没有",
  '<p>Data from https://a.example</p>',
])('a page loads nothing from the net: %s', (source) => expect(loadsFromNet(source)).toBe(false))
