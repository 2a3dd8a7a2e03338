import type { Runtime } from '#src/runtime/runtime'

/** The iPhone's home, as roles change it. */
export const createWidgetMembers = (rt: Runtime) => ({
  takeHomeDesignRequests: rt.homeDesigns.take,
  homeDesignImages: rt.homeDesigns.images,
  noteHomeChange: rt.homeDesigns.noteChange,
  setHomeState: rt.homeDesigns.setState,
  hasDesignModel: rt.homeDesigns.hasModel,
  designCompletion: rt.homeDesigns.ask,
})
