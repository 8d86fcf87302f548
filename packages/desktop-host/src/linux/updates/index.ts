import { mkdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { HostUpdates, UpdateEvent, UpdateFeed } from '../../host'
import type { Application } from '../../application'
import { createListeners } from '../../listeners'
import { isNewer, readFeed, type Release } from './feed'
import { createVersions, UpdateError } from './versions'

export interface UpdateOptions {
  /** The version that runs. */
  version: string
  /** Starts the newest version. It stands in a folder `bin`, beside the `lib` of the installed package. */
  launcher: string
  directory: () => string
  app: Pick<Application, 'onEnded' | 'quit' | 'relaunch'>
}

/**
 * Updates lie in the person's own folder, beside the installed package: they need nobody's rights and no
 * question, and the version that runs keeps its files.
 */
export function createUpdates({ version, launcher, directory, app }: UpdateOptions): HostUpdates {
  const events = createListeners<[UpdateEvent]>()
  const name = basename(launcher)
  let feed: UpdateFeed | null = null
  let takesPrereleases = false
  let isAutomatic = false
  let installsOnQuit = false
  let isAskedFor = false
  let ready: string | null = null

  const openVersions = () => {
    mkdirSync(directory(), { recursive: true, mode: 0o700 })
    return createVersions(directory(), name)
  }
  const readInstalled = () => {
    try {
      return readFileSync(join(launcher, '../../lib', name, 'version'), 'utf8')
    } catch {
      return ''
    }
  }
  const installedAtStart = readInstalled()

  // Not before this program is gone: a launch meanwhile is handed over to it, and would use up the one try.
  app.onEnded(() => {
    if (ready !== null && (installsOnQuit || isAskedFor)) openVersions().startNext(ready)
  })

  async function fetchUpdate(release: Release) {
    try {
      await openVersions().add(release)
      ready = release.version
      events.emit({ type: 'update-downloaded' })
    } catch (error) {
      events.emit({ type: 'error', error: inWords(error) })
    }
  }

  return {
    on: events.add,
    setFeed(next) {
      feed = next
    },
    allowPrerelease(allow) {
      takesPrereleases = allow
    },
    setAutomaticDownload(automatic) {
      isAutomatic = automatic
    },
    setInstallOnQuit(install) {
      installsOnQuit = install
    },
    async check() {
      const versions = openVersions()
      const failed = await versions.judge()
      const installed = readInstalled()
      // Once it is removed, nothing could start again.
      if (installed !== '' && installed !== installedAtStart) {
        // Somebody has replaced the package under this program, which lacks whatever it hasn't read yet.
        events.emit({ type: 'update-downloaded' })
        return { isUpdateAvailable: true, updateInfo: null }
      }
      if (!feed?.publicKey) return null
      const release = await readFeed(feed)
      if (!release) {
        const error = new UpdateError(
          'The new version does not come from the publisher of this one.',
        )
        events.emit({ type: 'update-refused', error })
        return null
      }
      const isUpdateAvailable =
        release.version !== failed &&
        (takesPrereleases || !release.version.includes('-')) &&
        (await isNewer(release.version, version))
      await versions.removeAllBut(isUpdateAvailable ? release.version : null)
      events.emit({ type: isUpdateAvailable ? 'update-available' : 'update-not-available' })
      if (isUpdateAvailable && isAutomatic) void fetchUpdate(release)
      return { isUpdateAvailable, updateInfo: release }
    },
    download: () => Promise.reject(new Error('Updates are downloaded by themselves here.')),
    quitAndInstall({ runAfterwards }) {
      isAskedFor = true
      if (runAfterwards) app.relaunch()
      else app.quit()
    },
  }
}

function inWords(error: unknown): UpdateError {
  if (error instanceof UpdateError) return error
  const isFull = error instanceof Error && /ENOSPC|EDQUOT|No space left/.test(error.message)
  const words = isFull
    ? 'The disk is too full for the update.'
    : 'The update could not be downloaded.'
  return new UpdateError(words, { cause: error })
}
