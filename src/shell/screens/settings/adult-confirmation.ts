import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { ask } from '#src/ui/overlays/dialog'
import { showToast } from '#src/ui/overlays/toast'
import { chooseStore } from '#src/ui/stored/local-store'
import { isAndroid } from '#src/ui/web-view/platform'

const QUESTION = {
  title: '「TA 的欲望」是成人向功能（18+）',
  note: [
    'TA 会在被冷落时升起想要靠近你、想要你的欲望，并用你们平时说话的口吻直接表达；露骨程度可在设置里切换含蓄 / 直白。TA 始终尊重你的意愿，你说不或岔开话题 TA 就会停下；被描述为未成年的角色不会启用。',
    '点击"确定"表示你已年满 18 岁并愿意接收这类内容。',
  ].join('\n\n'),
  yes: '确定',
  no: '取消',
}

/** Whether the user has said that they are an adult, now or earlier. Any other answer switches the meter off. */
export const confirmDesireAdult = async (): Promise<boolean> => {
  if (agent().getSettings().desireAdultConfirmed) return true
  if (await ask(QUESTION)) {
    await agent().saveSettings({ desireAdultConfirmed: true })
    return true
  }
  await agent().saveSettings({ desireEnabled: false })
  showToast('已关闭欲望系统：未确认年满 18 岁前不会启用')
  return false
}

const ASKED = 'vemo_adult_asked'
const session = chooseStore(() => sessionStorage)

/** The meter is on until somebody answers, so the first chat asks; never one in which a minor takes part. */
export const askAdultOnce = (): void => {
  const { desireEnabled, desireAdultConfirmed, activeProfileId } = agent().getSettings()
  if (!isAndroid() || !desireEnabled || desireAdultConfirmed || session.getItem(ASKED)) return
  if (agent().isWithMinor(activeProfileId)) return
  session.setItem(ASKED, '1')
  void attempt(confirmDesireAdult, '保存失败')
}
