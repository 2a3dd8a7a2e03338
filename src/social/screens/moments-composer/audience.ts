import { html, nothing } from 'lit-html'
import { listOf, textOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { icon } from '#src/ui/icons/icon'
import { showToast } from '#src/ui/overlays/toast'
import type { MomentServerInfo, MomentVisibility, ServerFriend, ServerGroupName } from '../../types'
import { openMomentSheet } from '../moments/sheets'

type Choice = MomentServerInfo['visibility']

const MOMENT_VISIBILITY_OPTIONS: Record<Choice, { label: string; note: string }> = {
  friends: { label: '仅好友', note: '只有你的好友能看到' },
  public: { label: '公开广场（所有人）', note: '所有人都能在广场看到' },
  group: { label: '某个群', note: '只给指定群聊的成员看' },
  specific: { label: '指定人', note: '只给选中的好友看' },
}

const groupName = ({ name }: ServerGroupName) => name || '群'

/** Who on the companion server may see the next post. */
export const createAudience = (draw: () => void) => {
  let choice: Choice = 'friends'
  let targets: { groups: ServerGroupName[]; friends: ServerFriend[] } = { groups: [], friends: [] }
  let loading: Promise<void> | undefined
  let groupId = ''
  let friendIds: string[] = []

  /** A chosen group that has gone is not replaced by another: the post was not meant for those people. */
  const chosenGroup = () => (groupId ? targets.groups.find(({ id }) => id === groupId) : targets.groups[0])
  const chosenFriends = () => targets.friends.map(({ userId }) => userId).filter((id) => friendIds.includes(id))

  const summary = () => {
    if (choice === 'specific') return `指定人（已选 ${chosenFriends().length} 人）`
    const group = choice === 'group' && chosenGroup()
    return MOMENT_VISIBILITY_OPTIONS[choice].label + (group ? `：${groupName(group)}` : '')
  }

  const chooseGroup = () => {
    if (!targets.groups.length) return showToast('还没有可用的群聊')
    openMomentSheet({
      title: '选择群聊',
      items: targets.groups.map((group) => ({
        id: group.id,
        label: groupName(group),
        ticked: group === chosenGroup(),
      })),
      onDone([id = '']) {
        groupId = id
        draw()
      },
    })
  }

  const chooseFriends = () => {
    if (!targets.friends.length) return showToast('还没有可选的好友')
    openMomentSheet({
      title: '选择可以看这条动态的人',
      multi: true,
      items: targets.friends.map(({ userId, handle, displayName }) => ({
        id: userId,
        label: handle || '好友',
        note: displayName,
        ticked: friendIds.includes(userId),
      })),
      onDone(ids) {
        friendIds = ids
        draw()
      },
    })
  }

  const loadTargets = () => {
    if (!agent().serverMomentsEnabled()) return
    loading = agent()
      .serverMomentTargets()
      .then((loaded) => {
        targets = loaded
        draw()
      })
  }

  const ask = () => {
    // The server may have been out of reach when the composer opened.
    if (!targets.friends.length && !targets.groups.length) loadTargets()
    openMomentSheet({
      title: '谁可以看这条动态',
      items: Object.entries(MOMENT_VISIBILITY_OPTIONS).map(([id, words]) => ({ id, ...words, ticked: id === choice })),
      async onDone([id]) {
        choice = id as Choice
        draw()
        await loading
        if (choice === 'group') chooseGroup()
        if (choice === 'specific') chooseFriends()
      },
    })
  }

  return {
    chosen: () => ({ choice, groupId, friendIds }),
    choose(chosen: Record<string, unknown>) {
      choice = (textOf(chosen.choice) as Choice) || choice
      groupId = textOf(chosen.groupId)
      friendIds = listOf(chosen.friendIds)
    },

    loadTargets,

    /** What was meant for everybody says nothing of the next post. */
    forgetPublic() {
      if (choice === 'public') choice = 'friends'
    },

    /** Null keeps the post on the phone. */
    async composerAudience(): Promise<MomentVisibility | null> {
      if (!agent().serverMomentsEnabled()) return null
      if (choice === 'group' || choice === 'specific') await loading
      const [group, audience] = [chosenGroup(), chosenFriends()]
      if (choice === 'group') return group ? { visibility: choice, groupId: group.id } : null
      if (choice === 'specific') return audience.length ? { visibility: choice, audience } : null
      return { visibility: choice }
    },

    html: (staysHere: boolean) =>
      agent().serverMomentsEnabled()
        ? html`
            <div id="mp-vis-row">
              <button class="row opens" id="mp-vis-trigger" @click=${ask}>
                ${icon('users')}<span class="text cut">可见范围：${staysHere ? '只留在这台手机上' : summary()}</span>
              </button>
              <p class="small">文字动态按这里的选择发到服务器；带图或语音的动态只保存在本地。</p>
            </div>
          `
        : nothing,
  }
}
