export type * from './host'
export { createDesktopHost, type DesktopHostOptions } from './createDesktopHost'
export { findBrowser } from './chromium/executable'
export { listenOnBothAddresses } from './loopback'
