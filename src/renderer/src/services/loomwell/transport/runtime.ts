/** Whether the page runs in a window of the program rather than as a web page. */
export const isDesktopRuntime = (): boolean =>
  typeof window !== 'undefined' && window.loomwell !== undefined

/** Whether this machine has a network; true where the platform does not know. */
export const readOnline = (): boolean =>
  typeof navigator === 'undefined' || navigator.onLine !== false
