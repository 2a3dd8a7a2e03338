import { createAgentMembers } from '../agent/members'
import { createChatMembers } from '../chat/members'
import { createBackupMembers } from '../journal/backup/members'
import { createLibraryMembers } from '../journal/library/members'
import { createJournalMembers } from '../journal/members'
import { createWorldMembers } from '../life/days/members'
import { createNurseryMembers } from '../life/nursery/members'
import { createSpacesMembers } from '../life/spaces/members'
import { createAndroidDeliveryMembers } from '../presence/android/members'
import { createPresenceMembers } from '../presence/members'
import { createRelationsMembers } from '../relations/members'
import { createRolePhoneMembers } from '../role-phone/members'
import { createCoreMembers } from '../runtime/members'
import type { Runtime } from '../runtime/runtime'
import { createSocialMembers } from '../social/members'
import { createMapPlaceMembers } from '../town/map-places/map-places'
import { createTownMembers } from '../town/members'
import { createVoiceMembers } from '../voice/members'
import { createWidgetMembers } from '../widgets/members'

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
