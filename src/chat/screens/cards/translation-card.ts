import { html, nothing } from 'lit-html'
import { renderMarkdownLite } from '#src/ui/text/markdown-lite'
import { foldButton } from './fold'

/** The Chinese below an English reply. */
export const translationCardHtml = (text: string) =>
  text
    ? html`
        <div class="translate-card">
          ${foldButton({ button: 'translate-head', part: 'translate-card', labels: ['中文', '中文'], open: true, name: '展开或收起中文翻译' })}
          <div class="translate-body">${renderMarkdownLite(text)}</div>
        </div>
      `
    : nothing
