import { expect, test } from 'vitest'
import { escapeMarkup } from '../../runtime/basics/text-rules'
import { escapeAttribute, escapeHtml } from './escape'

test.each([
  [escapeHtml, '<b>"a" & \'b\' &amp;</b>', '&lt;b&gt;"a" &amp; \'b\' &amp;amp;&lt;/b&gt;'],
  [escapeAttribute, '"><img src=x onerror=alert(1)>\n', '&quot;&gt;&lt;img src=x onerror=alert(1)&gt;&#10;'],
  [escapeAttribute, 0, ''],
  [escapeMarkup, `<a title="x" id='y'>&amp;`, '&lt;a title=&quot;x&quot; id=&#39;y&#39;&gt;&amp;amp;'],
  [escapeMarkup, 0, '0'],
  [escapeMarkup, undefined, ''],
])('%o of %o', (escaped, value, text) => {
  expect((escaped as (value: unknown) => string)(value)).toBe(text)
})
