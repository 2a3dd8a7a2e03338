import { createCharacterRoutes } from './characters'
import { withConventions } from './conventions'
import { createGroupRoutes } from './groups'
import { createMoments } from './moments'
import { createPeopleRoutes } from './people'
import { createReplyTasks } from './reply-tasks'
import { createWorld } from './world'

/** Friends, groups and all that people share. Tests set their scene in `world`, and look there at what came of it. */
export const createSocial = () => {
  const world = createWorld()
  const replyTasks = createReplyTasks(world)
  const moments = createMoments(world)
  const routes = withConventions(world, {
    ...createPeopleRoutes(world),
    ...createCharacterRoutes(world),
    ...createGroupRoutes(world),
    ...replyTasks.routes,
    ...moments.routes,
  })
  return { world, tasks: replyTasks.tasks, moments, routes }
}

export type Social = ReturnType<typeof createSocial>
