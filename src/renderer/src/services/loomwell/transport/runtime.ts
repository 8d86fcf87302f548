/** Whether the page runs in a window of the program rather than as a web page. */
export const isDesktopRuntime = (): boolean => 'loomwell' in globalThis
