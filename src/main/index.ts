import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { createDesktopHost } from '@loomwell/desktop-host'
import { mainWindowMinSize } from '@shared/mainWindowSizes'
import { isReleaseBuild, releaseIdentity } from '@shared/releaseIdentity'
import { systemClock } from '@shared/time/clock'
import { version } from '../../package.json'
import { startProgram } from './program'
import { escapeLogLines } from './program/logLines'

/** The pages and the bridge script are built beside this file. */
const built = (path: string) => fileURLToPath(new URL(path, import.meta.url))

if (process.argv[2] === '--version') {
  console.log(version)
  process.exit()
}
if (isReleaseBuild && process.getuid?.() === 0) {
  console.error(`${releaseIdentity.productName} does not run as root. Start it as yourself.`)
  process.exit(1)
}
escapeLogLines()

const host = createDesktopHost({
  name: releaseIdentity.protocol,
  productName: releaseIdentity.productName,
  mainWindowMinSize,
  icon: isReleaseBuild ? releaseIdentity.protocol : built('icon.png'),
  dialogIcon: built('icon.png'),
  version,
  isPackaged: isReleaseBuild,
  browser: process.env.LOOMWELL_BROWSER,
  launcher: isReleaseBuild ? process.env.LOOMWELL_LAUNCHER : undefined,
  browserArguments: process.env.LOOMWELL_BROWSER_ARGUMENTS?.split(' '),
})

void startProgram({
  host,
  clock: systemClock,
  resources: built('.'),
  pages: {
    directory: built('../renderer'),
    developmentServer: process.env.LOOMWELL_DEV_SERVER || undefined,
    bridgeScript: readFileSync(built('../preload/bridge.js'), 'utf8'),
  },
  onOpened() {
    // Something that fails unnoticed must not take windows and recordings with it.
    for (const event of ['unhandledRejection', 'uncaughtException'] as const) {
      process.on(event, (error: unknown) => console.error('[index] an operation failed:', error))
    }
  },
})
