import { html } from 'lit-html'
import type { RoleProfile } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { icon } from '#src/ui/icons/icon'
import { dialogs } from '#src/ui/overlays/dialog'
import { isOverlayShown } from '#src/ui/overlays/overlays'
import { showPassingOverlay } from '#src/ui/overlays/passing-overlay'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { GROUP_TITLE_LENGTH } from '../../group-rules'
import { memberHtml } from './people'
import './groups.css'

const roleRow = (role: RoleProfile) => html`
  <label class="row gc-member">
    ${memberHtml(role, role.provider.apiKey ? '' : '（未配置模型，进群也说不了话）')}
    <input type="checkbox" class="gc-check" value=${role.id} />
  </label>
`

export const openGroupCreate = () => {
  const { profiles } = agent().getSettings()
  if (profiles.length < 2) return showToast('先在名册里添加至少两个角色')
  if (isOverlayShown('ov-group-create')) return

  const create = async ({ currentTarget }: Event) => {
    const button = currentTarget as HTMLButtonElement
    const form = button.closest('.overlay')!
    const memberIds = [...form.querySelectorAll<HTMLInputElement>(':checked')].map(({ value }) => value)
    const title = form.querySelector<HTMLInputElement>('#gc-new-title')!.value
    button.disabled = true
    try {
      const { id } = await agent().createGroupChat({ memberIds, title })
      close()
      pages.refreshGroupList()
      await pages.openGroupChat(id)
    } catch (error) {
      button.disabled = false
      await dialogs.alert((error as Error).message || '建群失败')
    }
  }

  const close = showPassingOverlay(html`
    <section class="overlay" id="ov-group-create" role="dialog" aria-label="拉个群">
      <header class="bar">
        <button class="icon-button" aria-label="取消" data-close>${icon('close')}</button>
        <h1 class="text">拉个群</h1>
      </header>
      <div class="form">
        <input
          class="say gc-new-title"
          id="gc-new-title"
          aria-label="群名"
          placeholder="群名（可不填）"
          maxlength=${GROUP_TITLE_LENGTH}
          autocomplete="off"
        />
        <p class="note gc-new-note">选至少两个角色。他们各自用自己的模型和人设参与，自己决定接不接话（也可能集体沉默）。</p>
        ${profiles.map(roleRow)}
      </div>
      <footer class="composer save"><button class="button wide" @click=${create}>建群</button></footer>
    </section>
  `)
}
