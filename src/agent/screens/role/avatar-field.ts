import { render } from 'lit-html'
import { readPicture } from '#src/ui/controls/files'
import { selectElement, writeAttribute, writeText } from '#src/ui/elements'

const cropAvatarSquare = (file: File): Promise<string> =>
  readPicture(file, { maxSide: 512, quality: 0.84, square: 'middle' }, '这张图片无法读取')

/** A face to choose. What it holds is stored with the rest of the form. */
export interface AvatarField {
  fill(avatar: string): void
  /** A data URL; empty for none. */
  value(): string
}

/** `removed` tells what saving does once the picture is gone; `face` draws a picture, or what stands for none. */
export const createAvatarField = (id: string, removed: string, face: (avatar: string) => unknown): AvatarField => {
  const find = <Part extends HTMLElement>(part: string) => selectElement<Part>(`#${id}-${part}`)!
  const input = find<HTMLInputElement>('input')
  const camera = find('pick').querySelector('.camera')
  let avatar = ''
  /** A picture that was chosen before the form was filled anew belongs to nobody. */
  let filled = 0

  const show = (picture: string, status: string) => {
    avatar = picture
    render(face(avatar), find('pick'), { renderBefore: camera })
    writeAttribute(find('choose'), 'hidden', avatar ? '' : null)
    writeAttribute(find('reset'), 'hidden', avatar ? null : '')
    writeText(`${id}-status`, status)
  }

  const take = async (file: File) => {
    const mine = filled
    writeText(`${id}-status`, '正在处理图片…')
    try {
      const picture = await cropAvatarSquare(file)
      if (mine === filled) show(picture, '头像已准备好，点击保存后生效')
    } catch (error) {
      if (mine === filled) writeText(`${id}-status`, (error as Error).message)
    }
  }

  for (const part of ['pick', 'choose']) find(part).addEventListener('click', () => input.click())
  find('reset').addEventListener('click', () => show('', removed))
  input.addEventListener('change', () => {
    const [file] = input.files ?? []
    if (file) void take(file)
    input.value = ''
  })

  return {
    fill(picture) {
      filled++
      show(picture, '')
    },
    value: () => avatar,
  }
}
