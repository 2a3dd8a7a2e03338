/** The runtime, typed. It is there from the start; records may be read once `ready` has resolved. */
export const agent = () => window.MorvikAgent
