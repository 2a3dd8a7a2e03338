import { inputSchema, type LocalTool, type ToolInput } from '#src/agent/tools/local-tool-rules'
import { textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { PHONE_WALLPAPER_PRESETS, WALLPAPER_SIZE } from './wallpaper-rules'

export const createWallpaperTool = (rt: Runtime): LocalTool => {
  const requireAllowed = () => {
    const { aiPhoneEnabled, tools } = rt.records.settings()
    if (!aiPhoneEnabled || tools.set_phone_wallpaper === 'deny') throw new Error('小手机壁纸权限已关闭')
  }

  const pictureOf = async ({ source, presetId, imageId }: ToolInput, roleId: string): Promise<string> => {
    if (source === 'reset') return ''
    if (source === 'library') {
      const whole = await rt.imageLibrary.libraryImageData(roleId, textOf(imageId))
      return rt.phone.scaleImage(whole, { ...WALLPAPER_SIZE, keepSmall: true })
    }
    if (source !== 'preset') throw new Error('请选择默认壁纸、图库图片或恢复默认')
    const preset = PHONE_WALLPAPER_PRESETS.find(({ id }) => id === presetId)
    if (!preset) throw new Error('请选择已有默认壁纸')
    return preset.src
  }

  return {
    name: 'set_phone_wallpaper',
    title: '更换小手机壁纸',
    description:
      '更换你自己的小手机壁纸，不影响用户手机或聊天背景。source为preset时选默认壁纸，library时使用image_library返回的自己图库imageId，reset恢复深色默认。只有保存成功才能说已更换。',
    inputSchema: inputSchema(
      {
        source: { type: 'string', enum: ['preset', 'library', 'reset'] },
        presetId: {
          type: 'string',
          enum: PHONE_WALLPAPER_PRESETS.map(({ id }) => id),
          description: PHONE_WALLPAPER_PRESETS.map(({ id, name }) => `${id}：${name}`).join('；'),
        },
        imageId: { type: 'string' },
      },
      ['source'],
    ),
    ability:
      '你可以用 set_phone_wallpaper 给自己的小手机换壁纸：选一张默认壁纸，或者你图库里的图。它不会改动 TA 的手机或聊天背景；图片编号不要编。',
    offered: ({ ownChat }) => Boolean(ownChat) && rt.phone.platform !== 'web' && rt.records.settings().aiPhoneEnabled,
    inTurn: 'always',
    async run(input, context) {
      rt.imageLibrary.requireTurnOfRole(context)
      requireAllowed()
      const picture = await pictureOf(input, context.roleId)
      // Reading a picture takes time.
      requireAllowed()
      return rt.phoneRecords.setPhoneWallpaper(context.roleId, picture)
    },
  }
}
