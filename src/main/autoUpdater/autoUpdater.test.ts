/*
 * Drives the updater with a test host and a clock moved by hand, so that ten minutes pass at once.
 * A test calls start for a platform, sends events or supplies the answer to the update check, then
 * reads the updater's state and the host's log of calls. The host, clock, updater and mayEnd are
 * shared variables, so start has to run before a test uses the updater. The win32 cases follow the
 * system's events, while the darwin cases hand over feed contents that decide whether a download
 * begins.
 */
import { createTestHost, type TestHost, type TestHostOptions } from '@loomwell/desktop-host/testing'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { createAutoUpdater, type AutoUpdater } from './index'

const IDLE = { installing: false, readyForRestart: false, error: null }
const INSTALLING = { ...IDLE, installing: true }
const READY = { ...IDLE, readyForRestart: true }
const CHECK_FAILED = { ...IDLE, error: 'Couldn’t check for updates.', checkError: true }

let host: TestHost
let clock: TestClock
let updater: AutoUpdater
let stop: () => void
/**
 * Read anew whenever the updater asks, so a test can change the answer after start.
 */
let mayEnd: boolean

/**
 * The default is evaluated before the body replaces the host, so it comes from the one that
 * beforeEach made. Without that one, the first test would fail here.
 */
async function start(options: TestHostOptions, updateCheck = host.machine.updateCheck) {
  host = createTestHost({ isPackaged: true, ...options })
  host.machine.updateCheck = updateCheck
  clock = createTestClock()
  updater = createAutoUpdater({ host, clock, mayEnd: () => Promise.resolve(mayEnd) })
  updater.followMainWindow(host.windows.create({ width: 900, height: 640 }))
  stop = updater.start()
  await clock.advance(0)
}
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  host = createTestHost()
  mayEnd = true
})

const checks = () => host.log.of('updates.check').length
/**
 * The last value set counts; undefined means that none was set.
 */
const installsOnQuit = () => host.log.of('updates.setInstallOnQuit').at(-1)?.[0]

it('leaves unpackaged builds alone', async () => {
  await start({ isPackaged: false })
  await updater.checkForUpdates()
  await clock.advance(600_000)
  expect(host.log.calls).toEqual([])
})

it('checks at the start, every ten minutes, after sleep, and on focus at most once a minute', async () => {
  await start({ platform: 'win32' })
  expect(host.log.of('updates.setFeed')).toEqual([
    [{ url: expect.stringMatching(/^https:.*stable$/), channel: 'app-latest', publicKey: '' }],
  ])
  const [first] = host.windows.all()
  // The start makes one check, and the focus at 30 s comes too early for another. The focus at 61
  // s, the waking and one ten-minute tick bring the count to 4.
  await clock.advance(30_000)
  first?.receiveFocus()
  expect(checks()).toBe(1)
  await clock.advance(31_000)
  first?.receiveFocus()
  await clock.advance(0)
  host.events.resume()
  await clock.advance(600_000)
  expect(checks()).toBe(4)

  const second = host.windows.create({ width: 900, height: 640 })
  updater.followMainWindow(second)
  // A full minute passes first, so the limit on focus checks cannot be what keeps the first window
  // from causing one.
  await clock.advance(60_000)
  first?.receiveFocus()
  expect(checks()).toBe(4)
  second.receiveFocus()
  expect(checks()).toBe(5)
  host.events.update({ type: 'update-available' })
  expect(second.sent).toEqual([['updater:state', INSTALLING]])

  // After stop, a finished download no longer changes the state, and no timer is left.
  stop()
  host.events.update({ type: 'update-downloaded' })
  expect(updater.getUpdaterState()).toEqual(INSTALLING)
  expect(clock.pending()).toEqual([])
})

describe('on Windows and Linux, where the system downloads by itself', () => {
  const failure = { type: 'error', error: new Error('The disk is full.') } as const

  // Each row holds the events in order, the state they lead to and the last value set for
  // installing on quit. The same error stays hidden during a check, but is shown once
  // update-available has come before it, and then installing on quit is turned off.
  it.each([
    ['a failed check', [failure], IDLE, true],
    [
      'a failed download',
      [{ type: 'update-available' }, failure],
      { ...IDLE, error: 'The disk is full.' },
      false,
    ],
    [
      'an update that somebody else has put there',
      [{ type: 'update-refused', error: new Error('Not ours.') }],
      { ...IDLE, error: 'Not ours.' },
      true,
    ],
    ['a download', [{ type: 'download-progress' }], INSTALLING, true],
    ['no news', [{ type: 'update-available' }, { type: 'update-not-available' }], IDLE, true],
    [
      'news while an update waits',
      [{ type: 'update-downloaded' }, { type: 'update-not-available' }],
      READY,
      true,
    ],
  ] as const)('shows %s', async (_, events, state, installs) => {
    await start({ platform: 'win32' })
    events.forEach(host.events.update)
    expect(updater.getUpdaterState()).toEqual(state)
    expect(installsOnQuit()).toBe(installs)
  })

  it('installs once no recording is cut off by it', async () => {
    await start({ platform: 'win32' })
    expect(await updater.quitAndInstall()).toEqual({
      success: false,
      error: 'No downloaded update is ready to install.',
    })
    host.events.update({ type: 'update-downloaded' })
    // With an update waiting, this asks the host nothing: the count stays at the 1 from the start.
    await updater.checkForUpdates()
    expect(checks()).toBe(1)

    mayEnd = false
    expect(await updater.quitAndInstall()).toMatchObject({ success: false })
    expect(host.log.of('updates.quitAndInstall')).toEqual([])
    mayEnd = true
    expect(await updater.quitAndInstall()).toEqual({ success: true })
    expect(installsOnQuit()).toBe(false)
    expect(host.log.of('updates.quitAndInstall')).toEqual([
      [{ silently: true, runAfterwards: true }],
    ])
  })
})

describe('on macOS, where the program judges the feed', () => {
  // A SHA-512 digest has 64 bytes, which makes 88 base64 characters ending in two equals signs.
  const digest = Buffer.alloc(64, 7).toString('base64')
  const file = (name: string, sha512 = digest) => ({ url: name, sha512 })
  const zip = file('Loomwell-1.4.2-arm64.zip')
  const info = { version: '1.4.2', loomwellSigningGeneration: 2, files: [zip] }
  // The host reports an available update whatever the info holds, so a refusal rests on the
  // updater's own reading of it.
  const found = (updateInfo: unknown) => () =>
    Promise.resolve({ isUpdateAvailable: true, updateInfo })

  it('downloads a sound update and waits for the restart', async () => {
    const dmg = file('Loomwell-1.4.2-arm64.dmg')
    await start({ platform: 'darwin' }, found({ ...info, files: [zip, dmg] }))
    expect(host.log.of('updates.setFeed')).toMatchObject([
      [{ url: expect.stringMatching(/\/g2$/) }],
    ])
    expect(host.log.of('updates.download')).toHaveLength(1)
    expect(updater.getUpdaterState()).toEqual(INSTALLING)
    expect(installsOnQuit()).toBe(true)
    host.events.update({ type: 'update-downloaded' })
    expect(updater.getUpdaterState()).toEqual(READY)
  })

  // Each row spoils the sound info in one respect or leaves it out. The last digest still decodes
  // to the same 64 bytes: its final letter x sets bits that the padding discards, where w leaves
  // them zero. Counting decoded bytes would therefore not reject it.
  it.each([
    ['no answer', null],
    ['no version', {}],
    ['no signing generation', { ...info, loomwellSigningGeneration: 0 }],
    ['no files', { ...info, files: [] }],
    ['another kind of machine', { ...info, files: [file('Loomwell-1.4.2-x64.zip')] }],
    ['three files', { ...info, files: [zip, file('Loomwell-1.4.2-arm64.dmg'), zip] }],
    ['a short digest', { ...info, files: [file(zip.url, digest.slice(1))] }],
    [
      'a digest with bits to spare',
      { ...info, files: [file(zip.url, digest.replace(/.==$/, 'x=='))] },
    ],
  ])('downloads nothing from a feed with %s', async (_, updateInfo) => {
    await start({ platform: 'darwin' }, found(updateInfo))
    expect(updater.getUpdaterState()).toEqual(CHECK_FAILED)
    expect(host.log.of('updates.download')).toEqual([])
  })

  it('tells why a download failed', async () => {
    await start({ platform: 'darwin' }, found(info))
    // The check at the start has already begun the download, so this error belongs to the download
    // and the state carries no checkError.
    host.events.update({ type: 'error', error: new Error('The line went dead.') })
    expect(updater.getUpdaterState()).toEqual({ ...IDLE, error: 'The line went dead.' })
    expect(installsOnQuit()).toBe(false)
  })

  it('sends people to the installer when the signature changes, until they dismiss it', async () => {
    // There are no files here, yet the check does not fail: generation 3 instead of 2 leads to the
    // installer, not to a download.
    const signedAnew = (version: string) => found({ version, loomwellSigningGeneration: 3 })
    await start({ platform: 'darwin' }, signedAnew('2.0.0'))
    const isShown = () => updater.getUpdaterState().manualDownloadRequired
    expect(isShown()).toBe(true)
    await updater.openManualDownload()
    expect(host.log.of('links.open')).toEqual([[expect.stringMatching(/downloads\/Loomwell.dmg$/)]])

    updater.dismissManualDownload()
    await updater.checkForUpdates()
    expect(isShown()).toBe(false)
    await expect(updater.openManualDownload()).rejects.toThrow(
      'No manual macOS download is required.',
    )
    // The dismissal holds for 2.0.0 through a further check, but a newer version brings the notice
    // back.
    host.machine.updateCheck = signedAnew('2.0.1')
    await updater.checkForUpdates()
    expect(isShown()).toBe(true)
  })
})
