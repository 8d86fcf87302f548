import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import {
  createTestHost,
  type TestHost,
  type TestHostOptions,
  type TestWindow,
} from '@loomwell/desktop-host/testing'
import { SAMPLE_PASSWORD, type SampleDeployment } from '@loomwell/sample-deployment'
import type { PublicRoster } from '@shared/bridge'
import { atEnd } from '@shared/testing/atEnd'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { join } from 'node:path'
import { startProgram } from '../program'
import { waitUntil } from './waitUntil'

/** The whole program on a machine that the test plays. */
export interface TestProgram {
  host: TestHost
  clock: TestClock
  /** The window that was opened last. */
  window(): TestWindow
  invoke(command: string, args?: object, window?: TestWindow): Promise<unknown>
  roster(): Promise<PublicRoster>
  /** Connects the main window to a deployment and signs a person in. */
  signIn(deployment: SampleDeployment, email: string): Promise<void>
  /** Resolves when the session of the active deployment has begun. */
  signedIn(): Promise<void>
  quit(): Promise<void>
}

/** A folder for what the program keeps, as long as the test runs. */
export function createDataFolder(): string {
  const path = mkdtempSync(join(tmpdir(), 'program-'))
  atEnd(() => rmSync(path, { recursive: true, force: true }))
  return path
}

export async function startTestProgram(
  applicationData: string,
  options: TestHostOptions = {},
): Promise<TestProgram> {
  const host = createTestHost({ applicationData, ...options })
  const clock = createTestClock()
  const pages = { directory: '/pages', bridgeScript: '' }
  await startProgram({ host, clock, pages, resources: '/resources' })

  const program: TestProgram = {
    host,
    clock,
    window() {
      const window = host.windows.all().at(-1)
      if (!window) throw new Error('No window is open.')
      return window
    },
    invoke: (command, args, window = program.window()) =>
      window.request('loomwell:invoke', { command, args }),
    roster: async () => (await program.window().request('instances:list')) as PublicRoster,
    async signIn(deployment, email) {
      await program.window().request('instances:add', { baseUrl: deployment.origin })
      const credentials = { email, password: SAMPLE_PASSWORD }
      const answer = await program.invoke('loomwell_auth_login', credentials)
      const { tokens } = answer as { tokens: { refresh_token: string } }
      await program.invoke('loomwell_auth_store_refresh_token', {
        refreshToken: tokens.refresh_token,
      })
      await program.signedIn()
    },
    async signedIn() {
      await waitUntil(async () => (await program.roster()).activeIdentity)
    },
    async quit() {
      host.app.quit()
      await host.ended
    },
  }
  atEnd(program.quit)
  return program
}
