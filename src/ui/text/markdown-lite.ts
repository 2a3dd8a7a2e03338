import { html, nothing } from 'lit-html'
import { parseMarkdown, type TextRun } from '#src/chat/text/markdown-rules'

const run = ({ text, bold, code }: TextRun) => {
  const words = code ? html`<code>${text}</code>` : text
  return bold ? html`<b>${words}</b>` : words
}

/** The chat's little Markdown. A block that holds a web page gets the button that opens it right after. */
export const renderMarkdownLite = (text: string) =>
  parseMarkdown(text).map((part) =>
    'runs' in part
      ? html`<span class="lines">${part.runs.map(run)}</span>`
      : html`<pre><code>${part.block.source}</code></pre>${
          part.block.page
            ? html`<button class="html-run button slim quiet" data-html-run>🌐 打开这个网页</button>`
            : nothing
        }`,
  )
