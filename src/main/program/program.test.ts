import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createTestHost, type TestHost, type TestHostOptions } from '@loomwell/desktop-host/testing'
import {
  createSampleDeployment,
  SAMPLE_PASSWORD,
  type SampleDeployment,
} from '@loomwell/sample-deployment'
import type { PublicRoster } from '@shared/bridge'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startProgram } from '.'

const EMAIL = 'maria@northlight.example'

let folder = ''
let deployment: SampleDeployment
let clock: TestClock
beforeEach(async () => {
  for (const level of ['info', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined)
  }
  folder = mkdtempSync(join(tmpdir(), 'program-'))
  deployment = await createSampleDeployment()
  clock = createTestClock()
})
afterEach(async () => {
  await deployment.close()
  rmSync(folder, { recursive: true, force: true })
  vi.restoreAllMocks()
})

async function start(options: TestHostOptions = {}): Promise<TestHost> {
  const host = createTestHost({ applicationData: folder, ...options })
  const pages = { directory: '/pages', bridgeScript: '' }
  await startProgram({ host, clock, pages })
  return host
}

/** The newest window; it is the main one unless another was opened. */
function newestWindow(host: TestHost) {
  const window = host.windows.all().at(-1)
  if (!window) throw new Error('No window is open.')
  return window
}

const invoke = (host: TestHost, command: string, args = {}) =>
  newestWindow(host).request('loomwell:invoke', { command, args })

async function signIn(host: TestHost) {
  const answer = await invoke(host, 'loomwell_auth_login', {
    email: EMAIL,
    password: SAMPLE_PASSWORD,
  })
  const { tokens } = answer as { tokens: { refresh_token: string } }
  await invoke(host, 'loomwell_auth_store_refresh_token', { refreshToken: tokens.refresh_token })
  return signedIn(host)
}

/** The roster as the main window was told, once it names a user. */
async function signedIn(host: TestHost) {
  const rosters = () =>
    newestWindow(host)
      .sent.filter(([channel]) => channel === 'instances:changed')
      .map(([, roster]) => roster as PublicRoster)
  await vi.waitUntil(() => rosters().at(-1)?.activeIdentity)
  return rosters().at(-1)
}

async function quit(host: TestHost) {
  host.app.quit()
  await host.ended
}

it('signs a person in and keeps them signed in when it starts again', async () => {
  const first = await start({ launchArguments: [`--deployment=${deployment.origin}`] })
  expect(await signIn(first)).toMatchObject({ activeIdentity: { email: EMAIL } })
  await quit(first)
  const second = await start()
  expect(await signedIn(second)).toMatchObject({ activeIdentity: { email: EMAIL } })
  await quit(second)
  expect(readFileSync(join(folder, 'app.loomwell.desktop.dev/instances.json'), 'utf8')).toContain(
    Buffer.from('sealed ').toString('hex'),
  )
})
