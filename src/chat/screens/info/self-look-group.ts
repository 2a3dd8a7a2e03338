import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import type { WornPicture } from '#src/journal/types'
import type { Settings } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { icon } from '#src/ui/icons/icon'
import { pages } from '#src/ui/pages'
import { mediaSource } from '#src/ui/pictures/media-source'

const logged = (change: Promise<unknown>) => change.catch((error) => console.warn('[ios-self-look]', error))

const wornRow = (
  kind: string,
  worn: WornPicture | null,
  text: string,
  undo: string,
  restore: () => Promise<unknown>,
) =>
  worn
    ? html`
        <div class="row" id="ios-self-look-${kind}">
          <button class="chat-more-worn reach" aria-label=${text} @click=${() => pages.openLookPreview(worn.image, `${text} ${worn.code}`)}>
            <img src=${mediaSource(worn.image)} alt="" />
          </button>
          <span class="text"><span>${text}</span><span class="small cut">${worn.code}</span></span>
          <button class="button quiet slim" @click=${() => logged(restore())}>${undo}</button>
        </div>
      `
    : nothing

/** What the role may do with its own look, what it has done, and the pictures it has for that; on the iPhone. */
export const selfLookGroup = ({ activeProfileId: roleId, character }: Settings) => {
  const look = agent().getSelfLook(roleId)
  if (!look) return nothing
  const name = character.name.trim() || 'TA'
  const allow = ({ target }: Event) => logged(agent().setSelfLookAllowed(roleId, (target as HTMLInputElement).checked))
  const help = look.allowed
    ? `${name} 会在聊天里自己决定什么时候换，换的时候聊天里会出现一行提示。`
    : `已关闭：${name} 写的更换标记会被忽略。`
  return html`
    <div class="home-group group" id="ios-self-look">
      <label class="row">
        ${icon('spark')}
        <span class="text"><span>允许他更换头像和背景</span><span class="small">${help}</span></span>
        <input type="checkbox" class="switch" role="switch" id="ios-self-look-allowed" .checked=${live(look.allowed)} @change=${allow} />
      </label>
      ${wornRow('bg', look.selfBg, '他设置的聊天背景', '恢复主题背景', () => agent().clearSelfBg(roleId))}
      ${wornRow('avatar', look.selfAvatar, '他换的头像', '恢复原头像', () => agent().restoreSelfAvatar(roleId))}
      <button class="row opens" @click=${() => attempt(pages.openImageLibrary, '暂时打不开')}>
        ${icon('album')}<span class="text">他的图库</span>
        <span class="value">${agent().getImageLibrary(roleId).length} 张</span>
      </button>
      <p class="help">独立保存你上传和发给他的图片，可以设背景、发到聊天、收藏表情或贴进手帐。</p>
    </div>
  `
}
