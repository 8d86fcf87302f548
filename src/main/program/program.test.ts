import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { createTestHost } from '@loomwell/desktop-host/testing'
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { beforeEach, expect, it, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock } from '@shared/testing/testClock'
import { createDataFolder, startTestProgram } from '../testing/program'
import { waitUntil } from '../testing/waitUntil'
import { startProgram } from '.'

const MARIA = 'maria@northlight.example'

let folder: string
let deployment: SampleDeployment
beforeEach(async () => {
  for (const level of ['info', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined)
  }
  folder = createDataFolder()
  deployment = await startDeployment()
})

it('signs a person in and keeps them signed in when it starts again', async () => {
  const first = await startTestProgram(folder)
  await first.signIn(deployment, MARIA)
  await first.quit()
  const second = await startTestProgram(folder)
  await second.signedIn()
  expect((await second.roster()).activeIdentity?.email).toBe(MARIA)
  await second.quit()
  const file = join(folder, 'app.loomwell.desktop.dev/instances.json')
  const sealed = Buffer.from('sealed ').toString('hex')
  expect(JSON.parse(readFileSync(file, 'utf8')).instances[0].encryptedCredentials).toMatch(sealed)
})

it('opens small for signing in, and for the workspace in the size that it was left in', async () => {
  const first = await startTestProgram(folder)
  expect(first.window().size()).toEqual({ width: 620, height: 680 })
  await first.signIn(deployment, MARIA)
  first.window().resize({ width: 1200, height: 800 })
  await first.invoke('loomwell_save_main_window_state')
  await first.quit()
  const second = await startTestProgram(folder)
  expect(second.window().size()).toEqual({ width: 1200, height: 800 })
  await second.quit()
})

it('opens connected to the deployment that its launch names, once', async () => {
  const launchArguments = [`--deployment=${deployment.origin}`]
  const first = await startTestProgram(folder, { launchArguments })
  await first.window().request('instances:add', { baseUrl: 'other.example' })
  await first.quit()
  const second = await startTestProgram(folder, { launchArguments })
  const { instances, activeId } = await second.roster()
  expect(instances.map(({ displayName }) => displayName)).toEqual(['127.0.0.1', 'other.example'])
  expect(activeId).toBe(instances[0]?.id)
  expect(second.host.windows.admittedOrigins()).toEqual([
    deployment.origin,
    'https://other.example',
  ])
  await second.quit()
})

it('leaves a second launch to the program that runs', async () => {
  const second = await startTestProgram(folder, { isSecondInstance: true })
  await second.host.ended
  expect(second.host.windows.all()).toEqual([])

  const { host, clock } = await startTestProgram(folder)
  host.windows.all()[0]?.close()
  host.events.secondLaunch('--flag')
  await clock.advance(0)
  expect(host.windows.all()).toHaveLength(1)
})

it('starts again, rather than open a window with the pages of another version', async () => {
  const { host, clock } = await startTestProgram(folder)
  host.machine.isReplaced = true
  host.events.secondLaunch()
  await clock.advance(0)
  expect(host.log.of('app.relaunch'), 'what is open goes on').toEqual([])
  host.windows.all()[0]?.close()
  host.events.secondLaunch()
  await clock.advance(0)
  expect(host.log.of('app.relaunch')).toHaveLength(1)
  expect(host.windows.all()).toEqual([])
})

it('begins nothing when it is ended while it starts', async () => {
  const host = createTestHost({ applicationData: folder })
  const pages = { directory: '/pages', bridgeScript: '' }
  const started = startProgram({ host, clock: createTestClock(), pages, resources: folder })
  host.app.quit()
  await Promise.all([started, host.ended])
  expect(host.windows.all()).toEqual([])
})

it.each(['EROFS', 'ENOENT'])('says where it may not write, after %s', async (code) => {
  const host = createTestHost({ applicationData: folder })
  vi.stubEnv('TMPDIR', folder)
  const refusal = Object.assign(new Error(`${code}, mkdir`), { code })
  vi.spyOn(host.app, 'lockSingleInstance').mockRejectedValue(refusal)
  const pages = { directory: '/pages', bridgeScript: '' }
  await startProgram({ host, clock: createTestClock(), pages, resources: folder })
  await host.ended
  expect(host.log.of('dialogs.showMessage')).toMatchObject([
    [{ detail: expect.stringContaining('may not write to its folder') }, null],
  ])
  vi.unstubAllEnvs()
  expect(host.windows.all()).toEqual([])
})

it('counts as open while a busy panel keeps its icon waiting', async () => {
  const host = createTestHost({ applicationData: folder })
  vi.spyOn(host.tray, 'create').mockReturnValue(new Promise(() => {}))
  const pages = { directory: '/pages', bridgeScript: '' }
  const options = { host, clock: createTestClock(), pages, resources: folder }
  await new Promise<void>((onOpened) => void startProgram({ ...options, onOpened }))
  host.app.quit()
  await host.ended
})

it('keeps running without windows, and brings one back when it is activated', async () => {
  const { host, clock, window } = await startTestProgram(folder, { platform: 'darwin' })
  host.events.activate()
  await clock.advance(50)
  expect(host.windows.all()).toHaveLength(1)
  window().close()
  host.events.activate()
  await clock.advance(50)
  expect(host.windows.all()).toHaveLength(1)
  expect(window().location).toBe('')
})

it('opens no window at login, unless nothing else of it could be seen', async () => {
  const { host, clock } = await startTestProgram(folder, { startsHidden: true })
  await clock.advance(60_000)
  expect(host.windows.all()).toEqual([])
  host.trays[0]?.choose('Open Loomwell')
  expect(host.windows.all()).toHaveLength(1)

  const other = await startTestProgram(createDataFolder(), { startsHidden: true })
  other.host.trays[0]?.destroy()
  await other.clock.advance(5_000)
  expect(other.host.windows.all()).toHaveLength(1)
})

it('takes dictation from the log-in on, as the person has switched it last', async () => {
  const first = await startTestProgram(folder)
  await first.window().request('speech:setDictationEnabled', true)
  await first.quit()
  const { host, window, quit } = await startTestProgram(folder, { startsHidden: true })
  const tray = host.trays[0]
  expect(tray?.tooltip).toBe('Loomwell — Dictation on')
  tray?.choose('Enable dictation')
  tray?.choose('Open Loomwell')
  // The window knows only of the switch in its settings.
  await window().request('speech:setDictationEnabled', true, true)
  expect(tray?.tooltip).toBe('Loomwell — Dictation off')
  expect(window().sent).toContainEqual(['speech:dictation-enabled', false])
  await quit()

  const last = await startTestProgram(folder)
  await last.window().request('speech:setDictationEnabled', true, true)
  expect(last.host.trays[0]?.tooltip).toBe('Loomwell — Dictation off')
  await last.window().request('speech:setDictationEnabled', true)
  expect(last.host.trays[0]?.tooltip).toBe('Loomwell — Dictation on')
  await last.quit()
})

it('ends every part before it starts again', async () => {
  const program = await startTestProgram(folder)
  await program.signIn(deployment, MARIA)
  await waitUntil(() => deployment.sockets.open === 1)
  await program.window().request('app:relaunch')
  expect(program.host.log.of('app.relaunch')).toHaveLength(1)
  await program.host.ended
  await waitUntil(() => deployment.sockets.open === 0)
  // A wait for sessions may be left; what repeats by itself would wait again.
  await program.clock.advance(5000)
  expect(program.clock.pending(), 'Something still runs. End it in shutdown.ts.').toEqual([])
})

it('tells a page when its notice is clicked, and when the desktop shows none', async () => {
  const { host, window } = await startTestProgram(folder)
  const notice = { title: 'Workflow: Prices', body: 'Your response is needed.' }
  const answers = [
    window().request('app:showNotice', notice),
    window().request('app:showNotice', notice),
  ]
  const [first, second] = host.shownNotifications
  first?.onClick?.()
  second?.onFailed?.()
  expect(await Promise.all(answers)).toEqual([true, false])
})

it('ends with a word when it is to show a deployment at an impossible address', async () => {
  const host = createTestHost({ launchArguments: ['--deployment=https://a.example/path'] })
  await startProgram({
    host,
    clock: createTestClock(),
    pages: { directory: '', bridgeScript: '' },
    resources: '',
  })
  await host.ended
  expect(console.error).toHaveBeenCalledWith(
    'Enter the base URL only, without a path, query, or hash.',
  )
  expect(host.windows.all()).toEqual([])
})
