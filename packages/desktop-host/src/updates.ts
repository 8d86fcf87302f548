import type { HostUpdates } from './host'

const UNSUPPORTED = 'This build cannot update itself.'

/** The program runs from where it was installed, and whoever installed it updates it. */
export const noUpdates: HostUpdates = {
  setFeed() {},
  allowPrerelease() {},
  setAutomaticDownload() {},
  setInstallOnQuit() {},
  check: () => Promise.resolve(null),
  download: () => Promise.reject(new Error(UNSUPPORTED)),
  quitAndInstall() {
    throw new Error(UNSUPPORTED)
  },
  on: () => () => {},
}
