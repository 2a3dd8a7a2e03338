/*
 * Lists the practice services as pairs of a starter and a hint that tells a person how to try the
 * service by hand. The entries hold functions, so nothing runs until a caller goes through the
 * list and invokes `start`. Most starters are passed on as they are; those that stand in front of
 * a real service are wrapped first. Tokens, keys and addresses in the hints mostly come from the
 * service modules themselves, so that a changed constant shows up in the text too.
 */
import { COMPANION_TOKEN, startCompanionServer } from './companion/server'
import { NEIGHBOUR_HANDLE } from './companion/social/company'
import { RUNTIME_TOKEN, startContinuousRuntime } from './continuous-runtime'
import { startPushBackend } from './ios/backend'
import { RELAY_ADDRESS, startPushRelay } from './ios/relay'
import { NOTION_PAGE_LINK, NOTION_TOKEN, startNotion } from './keeping/notion'
import { startUpdateSite } from './keeping/update-site'
import { LISTENING_KEY, startListeningService } from './listening'
import { startNearbyPlaces, startPlaceSearch, startTileService } from './maps/services'
import type { PracticeService } from './practice-service'
import { startSpeechService } from './speech'

/** A real key reaches the real service. */
const inPlaceOfReal = (start: () => Promise<PracticeService<unknown>>) => async () => {
  const service = await start()
  // This has to follow the start, since the method belongs to the running service. Handing over
  // `fetch` is what lets a key unknown here go on to the real service, as the hints promise.
  service.passStrangersOn(fetch)
  return service
}

/** What `npm start` runs beside the page, and what it says of each. */
export const PRACTICE_SERVICES: { start(): Promise<PracticeService<unknown>>; use: string }[] = [
  {
    // The option is bound here because `start` takes no arguments. Without it `withCompany` is
    // false, and nobody would answer to the handle named in the hint.
    start: () => startCompanionServer({ withCompany: true }),
    use: `push, friends, groups: "一键获取令牌" in a role's form, or ${COMPANION_TOKEN}; ${NEIGHBOUR_HANDLE} would like to be your friend`,
  },
  {
    start: () => startContinuousRuntime({ talkative: true }),
    use: `continuous runtime (web): in a role's form, with the token ${RUNTIME_TOKEN}; chat, and the role writes again within a minute`,
  },
  {
    start: startPushBackend,
    use: 'private backend (iPhone): "后台消息推送" in the settings, with the code practice-1, then practice-2, …',
  },
  {
    start: startSpeechService,
    use: 'streamed speech (calls on the iPhone): choose ElevenLabs in "声音与朗读", with any key but "wrong" and any voice',
  },
  {
    start: inPlaceOfReal(startListeningService),
    use: `in place of Gemini, for voice notes (phones): hold the chat's microphone; the key is ${LISTENING_KEY}, any other goes to Gemini itself`,
  },
  {
    start: startPushRelay,
    use: `older relay (iPhone), in the console of /?phone=ios: MorvikAgent.saveSettings({ pushEndpoint: '${RELAY_ADDRESS}' }).then(MorvikAgent.registerPushNotifications)`,
  },
  {
    start: inPlaceOfReal(startNotion),
    use: `in place of Notion: "连接 Notion" in the settings, with ${NOTION_TOKEN} and ${NOTION_PAGE_LINK}; any other token goes to Notion itself`,
  },
  { start: startUpdateSite, use: 'update site: enter this address under "检查更新" in the settings' },
  { start: startTileService, use: 'tiles of the world map: a town of its own, the same everywhere' },
  { start: startPlaceSearch, use: 'place search: 三里屯, 外滩 and 西湖, behind the pin on the world map' },
  { start: startNearbyPlaces, use: 'shops near the pin, there too' },
]
