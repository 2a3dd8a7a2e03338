/** The home is in front; else the chat is. Overlays may lie above either. */
export const homeIsShown = (): boolean => document.body.classList.contains('vemo-home')
