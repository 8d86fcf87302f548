/** Decides which keys a hint names. */
export const isMac = (): boolean =>
  /mac/i.test(navigator.platform) || /mac os x/i.test(navigator.userAgent)
