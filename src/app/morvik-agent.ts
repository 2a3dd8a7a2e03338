import { createAgentMembers } from '#src/agent/members'
import { createChatMembers } from '#src/chat/members'
import { createBackupMembers } from '#src/journal/backup/members'
import { createLibraryMembers } from '#src/journal/library/members'
import { createJournalMembers } from '#src/journal/members'
import { createWorldMembers } from '#src/life/days/members'
import { createNurseryMembers } from '#src/life/nursery/members'
import { createSpacesMembers } from '#src/life/spaces/members'
import { createAndroidDeliveryMembers } from '#src/presence/android/members'
import { createPresenceMembers } from '#src/presence/members'
import { createRelationsMembers } from '#src/relations/members'
import { createRolePhoneMembers } from '#src/role-phone/members'
import { createCoreMembers } from '#src/runtime/members'
import type { Runtime } from '#src/runtime/runtime'
import { createSocialMembers } from '#src/social/members'
import { createMapPlaceMembers } from '#src/town/map-places/map-places'
import { createTownMembers } from '#src/town/members'
import { createVoiceMembers } from '#src/voice/members'
import { createWidgetMembers } from '#src/widgets/members'

type Joined<Members extends object> = {
  all: Members
  /** Adds a feature's members; a name that is already there does not compile. */
  and<More extends object>(
    more: More &
      (keyof More & keyof Members extends never ? unknown : { 'already a member': keyof More & keyof Members }),
  ): Joined<Members & More>
}

const members = <Members extends object>(all: Members): Joined<Members> => ({
  all,
  and: (more) => members({ ...all, ...more }),
})

/** The runtime as screens see it. */
export const createMorvikAgent = (rt: Runtime) =>
  members(createCoreMembers(rt))
    .and(createAgentMembers(rt))
    .and(createBackupMembers(rt))
    .and(createChatMembers(rt))
    .and(createRelationsMembers(rt))
    .and(createNurseryMembers(rt))
    .and(createVoiceMembers(rt))
    .and(createWidgetMembers(rt))
    .and(createPresenceMembers(rt))
    .and(createAndroidDeliveryMembers(rt))
    .and(createJournalMembers(rt))
    .and(createLibraryMembers(rt))
    .and(createSpacesMembers(rt))
    .and(createSocialMembers(rt))
    .and(createWorldMembers(rt))
    .and(createRolePhoneMembers(rt))
    .and(createMapPlaceMembers(rt))
    .and(createTownMembers(rt)).all

export type MorvikAgent = ReturnType<typeof createMorvikAgent>

declare global {
  interface Window {
    MorvikAgent: MorvikAgent
  }
}
