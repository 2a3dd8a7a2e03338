import { html, nothing, render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { isAndroid } from '#src/ui/web-view/platform'
import './android-proactive-status.css'

/** While the server pushes, the phone plans nothing by itself. */
const OWN_SCHEDULE =
  '安卓会自动安排后台主动消息，使用角色已配置的模型，无需连续主体运行。锁屏和省电时可能延迟；请允许 Vemo 通知。每个角色最多保留一条未领取消息，打开 App 后继续排期。'

const AT_NIGHT = '主动消息夜里也会来。想安心睡觉，就到「详细设置 → 陪伴与占有欲」打开睡觉模式。'

const readLines = async (): Promise<string[]> => {
  try {
    const status = await agent().getAndroidProactiveStatus()
    if (!status) return ['当前版本未连接主动消息后台，请重新打开应用或检查更新。']
    const atNight = agent().getSettings().possessSleep.scheduleEnabled ? [] : [AT_NIGHT]
    return [
      status.summary,
      ...status.profiles.map(({ name, text }) => `${name}：${text}`),
      ...atNight,
      ...status.warnings,
    ]
  } catch {
    return ['主动消息状态暂时读取失败，请重新打开应用后再检查。']
  }
}

/** Draws how the phone's scheduler is doing into an empty element; call it at every opening. Only on Android. */
export const showAndroidProactiveStatus = async (host: HTMLElement): Promise<void> => {
  if (!isAndroid()) return void render(nothing, host)

  const draw = (lines: string[], checking = false) =>
    render(
      html`
        <h3 class="section">后台主动消息</h3>
        ${agent().serverPushStatus().active ? nothing : html`<p class="help">${OWN_SCHEDULE}</p>`}
        <div class="proactive-status" id="android-proactive-status" role="status">
          ${lines.map((line) => html`<p>${line}</p>`)}
        </div>
        <button class="button quiet wide" id="android-proactive-check" ?disabled=${checking} @click=${check}>检查主动消息</button>
        <p class="help">检查会领取已有消息，并尝试发送已经到期的消息；不会提前触发。</p>
      `,
      host,
    )

  const check = async () => {
    draw(['正在领取消息并检查到期排期，请稍候…'], true)
    const failure = await agent()
      .refreshAndroidProactive()
      .then(
        () => [],
        () => ['本次检查未完成，已保存的消息会在下次继续领取。'],
      )
    draw([...(await readLines()), ...failure])
  }

  draw(await readLines())
}
