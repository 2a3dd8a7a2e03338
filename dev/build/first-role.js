// Before the page: someone who starts the app for the first time finds a role who can already answer.
{
  const seed = async (agent, settings) => {
    const isFresh = settings.profiles.length === 1 && !settings.provider.apiKey && !settings.character.name
    if (!isFresh) return settings
    const provider = { type: 'openai-compatible', baseUrl: 'PRACTICE_MODEL', apiKey: 'practice', model: 'practice' }
    const first = settings.activeProfileId
    await agent.saveSettings({
      onboardingSeen: true,
      aiPhoneEnabled: true,
      tools: { ...settings.tools, add_phone_wishlist_item: 'allow', add_browser_history: 'allow' },
      voiceEar: { ...settings.voiceEar, geminiKey: 'practice-ear' },
      userWalletBalance: 520,
      character: {
        name: '沈砚',
        avatar: 'PORTRAIT',
        walletBalance: 1314,
        // The day's memo is due as soon as the user has said a word.
        heartTraceSettings: { time: '00:00' },
        prompt:
          '三十四岁，在城南的老图书馆修旧书。话不多，记得住细节：你说过怕冷，他会先问袜子干没干。\n\n不讲道理，不催人。开玩笑的时候脸上没有表情。',
      },
      serverPush: { ...settings.serverPush, baseUrl: 'https://companion.test' },
      provider,
    })
    // Someone for him to know: roles that share a group chat on their phones when one hears the other's name.
    const character = { name: '小满', prompt: '二十六岁，在图书馆对面开花店。活泼，什么都想打听。' }
    const { activeProfileId: second } = await agent.createProfile({ character, provider })
    await agent.createGroupChat({ memberIds: [first, second], title: '图书馆门口' })
    return agent.switchProfile(first)
  }
  Object.defineProperty(window, 'MorvikAgent', {
    configurable: true,
    set: (agent) => {
      agent.ready = agent.ready.then((settings) => seed(agent, settings))
      Object.defineProperty(window, 'MorvikAgent', { value: agent, writable: true })
    },
  })
}
