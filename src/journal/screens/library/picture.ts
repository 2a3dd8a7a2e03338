import { html, nothing } from 'lit-html'
import { LOOK_NOTE_MAX } from '#src/chat/text/look-marker-rules'
import type { HomeBgKind } from '#src/looks/backgrounds/theme-bg-rules'
import { agent } from '#src/ui/agent'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import type { IconName } from '#src/ui/icons/names'
import { ask } from '#src/ui/overlays/dialog'
import { askToLeave } from '#src/ui/overlays/form-overlay'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { isIos } from '#src/ui/web-view/platform'
import type { ImageLibraryItem, LibraryJournalTarget } from '../../types'
import { say, type Visit, whileBusy } from './visit'

type Action = (visit: Visit, item: ImageLibraryItem) => unknown

const HOME_PAGES: [HomeBgKind, string][] = [
  ['ear', '耳边背景'],
  ['touch', '触点背景'],
  ['mine', '我的背景'],
]

const isOfActiveRole = ({ roleId }: Visit): boolean => roleId === agent().getSettings().activeProfileId

/** Asks where a note was typed and not saved. */
export const mayLeavePicture = async (): Promise<boolean | undefined> => {
  const field = selectElement<HTMLInputElement>('#lib-note')
  return !field || field.value.trim() === field.defaultValue.trim() || askToLeave()
}

const leaving =
  (action: Action): Action =>
  async (visit, item) =>
    (await mayLeavePicture()) && action(visit, item)

const saveNote: Action = async (visit, { id, image }) => {
  await agent().setLibraryImageNote(visit.roleId, id, selectElement<HTMLInputElement>('#lib-note')!.value)
  // A picture from the chat has another id once it is in the gallery.
  const saved = agent()
    .getImageLibrary(visit.roleId)
    .find((item) => item.image === image)
  visit.show(saved?.id ?? '', '备注已保存，他查图库时可以看到')
}

const remove: Action = async (visit, { id }) => {
  const note = '已发出的图片、背景和手帐贴纸会保留。'
  if (!(await ask({ title: '从图库移除这张图？', note, yes: '移除', no: '取消', danger: true }))) return
  await agent().removeLibraryImage(visit.roleId, id)
  visit.show('', '已从图库移除')
}

const keepAsSticker: Action = async (visit, { id }) => {
  await agent().saveLibrarySticker(visit.roleId, id)
  say(visit, '已收藏，可在聊天表情面板使用')
}

const sendToChat: Action = (visit, { id }) => {
  if (!isOfActiveRole(visit)) throw new Error('请先切换到这个角色的聊天，再发送这张图片')
  say(visit, '正在发送…')
  return pages.sendLibraryPicture(id, visit.close)
}

const handOver: Action = async (visit, { id }) => {
  await visit.pick?.(id)
  visit.close()
}

const setBackground =
  (page: HomeBgKind | 'chat'): Action =>
  async (visit, { id }) => {
    if (page === 'chat') await agent().setLibraryBackground(visit.roleId, id)
    else {
      const backgrounds = pages.themeBackgrounds()
      if (!backgrounds) throw new Error('这个版本不支持换背景')
      const picture = await phone().pageFetch(await agent().libraryImageData(visit.roleId, id))
      await backgrounds.setBgFromBlob(page, await picture.blob())
    }
    say(visit, '背景已设置')
  }

const stickOn =
  (offered: LibraryJournalTarget[]): Action =>
  async (visit, { id: imageId }) => {
    const chosen = offered[selectElement<HTMLSelectElement>('#lib-journal-target')!.selectedIndex]
    // By its id: with a page gone, another one would stand in the chosen place.
    const target = (await agent().getLibraryJournalTargets(visit.roleId)).find((one) => one.entryId === chosen?.entryId)
    if (!target) throw new Error('这篇日记已不存在，请重新选择')
    await agent().addLibraryJournalSticker(visit.roleId, { ...target, imageId, frame: 'photo' })
    if (!isOfActiveRole(visit)) return say(visit, '已贴上；切换到这个角色后，可以在手帐里调整位置')
    if (!visit.isOpen()) return
    visit.close()
    await pages.openJournalTarget(target, visit.roleId)
  }

const unfold =
  (optionsOf: (visit: Visit) => Promise<Visit['options']> | Visit['options']): Action =>
  async (visit) => {
    visit.options = await optionsOf(visit)
    visit.paint()
    selectElement('.lib-options')?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
  }

const offerBackgrounds = unfold(() => 'background')
const offerJournalPages = unfold(({ roleId }) => agent().getLibraryJournalTargets(roleId))

export const pictureHtml = (visit: Visit, item: ImageLibraryItem) => {
  const { image, note, source, code, galleryId } = item
  const { options } = visit
  const run = (action: Action) => () => whileBusy(visit, () => action(visit, item))

  const tileHtml = (name: IconName, label: string, action: Action, unfolded?: boolean) => html`
    <button aria-expanded=${unfolded ?? nothing} @click=${run(action)}>${icon(name)}${label}</button>
  `
  const placeHtml = ([page, label]: [HomeBgKind | 'chat', string]) => html`
    <button class="button quiet" @click=${run(setBackground(page))}>${label}</button>
  `
  const backgroundsHtml = () => html`
    <h3 class="note">选择背景位置</h3>
    <div class="lib-places">${placeHtml(['chat', '聊天背景'])}${isIos() ? HOME_PAGES.map(placeHtml) : nothing}</div>
    <p class="help">${isIos() ? '首页背景应用于当前主题。' : '花间来信使用固定纸底；切换其他主题后可使用自选聊天背景。'}</p>
  `
  const journalPagesHtml = (targets: LibraryJournalTarget[]) => html`
    <label class="field">
      <span class="label">贴在哪一页</span>
      <select class="input" id="lib-journal-target">${targets.map(({ label }) => html`<option>${label}</option>`)}</select>
    </label>
    <button class="button wide" @click=${run(leaving(stickOn(targets)))}>贴上并调整位置</button>
  `
  return html`
    <figure class="lib-photo">
      <img src=${visit.addresses.get(image) || nothing} alt=${note || '选中的图片'} />
      <figcaption class="small">${source === 'chat' ? '来自你发给他的聊天' : '保存在他的图库'}${code && ` · ${code}`}</figcaption>
    </figure>
    <div class="lib-note">
      <label class="field">
        <span class="label">图片备注</span>
        <input class="input voice" id="lib-note" maxlength=${LOOK_NOTE_MAX} placeholder="告诉他这是什么" autocomplete="off" .defaultValue=${note} .value=${note} />
      </label>
      <button class="reach" @click=${run(saveNote)}>保存备注${galleryId ? '' : '并存入图库'}</button>
    </div>
    ${visit.pick ? html`<button class="button wide" @click=${run(leaving(handOver))}>贴到当前手帐</button>` : nothing}
    <div class="ledger lib-uses">
      ${tileHtml('image', '设为背景', offerBackgrounds, options === 'background')}
      ${tileHtml('chat', '发到聊天', leaving(sendToChat))}
      ${tileHtml('smile', '收藏为表情包', keepAsSticker)}
      ${tileHtml('book', '贴到手帐', offerJournalPages, Array.isArray(options))}
    </div>
    ${options ? html`<div class="lib-options">${options === 'background' ? backgroundsHtml() : journalPagesHtml(options)}</div>` : nothing}
    <button class="lib-remove" @click=${run(remove)}>${icon('bin')}从图库移除</button>
  `
}
