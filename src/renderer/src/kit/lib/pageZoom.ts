/**
 * How much larger a web page is drawn than its stylesheet says, as people choose the size of its text.
 * The browser measures boxes and the pointer in pixels of the window, but places by those of the page.
 */
export const pageZoom = (): number => Number(document.documentElement.style.zoom) || 1
