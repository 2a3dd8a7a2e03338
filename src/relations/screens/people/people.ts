import { createRelationshipEditor } from './relationships'
import { createRemarksEditor } from './remarks'
import { createSharedMemoryEditor } from './shared-memory'
import { createUserProfileEditor } from './user-profile'
import './people.css'

/** The forms in which the user says who everybody is. Each opens with what is stored. */
export const createPeopleEditors = () => ({
  openUserProfileEditor: createUserProfileEditor(),
  openRelationships: createRelationshipEditor(),
  openSharedMemory: createSharedMemoryEditor(),
  openRemarks: createRemarksEditor(),
})
