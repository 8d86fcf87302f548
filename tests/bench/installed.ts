import { statSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { setTimeout as sleep } from 'node:timers/promises'
import { createSampleDeployment } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { makePackage } from '../../scripts/package.mjs'
import { createUser } from '../program/runProgram'
import { installProgram, NO_KEYS } from '../support/installedProgram'
import { median } from './median'
import { LARGEST_PAINT, LEAVE_ALONE_MS, SIGN_IN_HEADING } from './start'

const ROUNDS = 7
const NPM_START = fileURLToPath(new URL('../../scripts/start.mjs', import.meta.url))

export interface InstalledFigures {
  /** From the launch to the sign-in screen, as a multiple of what `npm start` takes. */
  start: number
  packageMegabytes: number
}

export async function measureInstalled(): Promise<InstalledFigures> {
  const developer = await createUser({ leaveAloneMs: LEAVE_ALONE_MS, program: NPM_START })
  const deployment = await createSampleDeployment()
  const installed = await installProgram()

  async function startInstalled() {
    const start = Date.now()
    installed.start(`--deployment=${deployment.origin}`)
    await sleep(LEAVE_ALONE_MS)
    const painted = await signInScreenOf(await installed.openedWindow())
    await installed.end()
    return painted - start
  }
  async function startForDevelopment() {
    const start = Date.now()
    const program = await developer.run(deployment.origin)
    const painted = await signInScreenOf(program.page)
    await program.quit()
    return painted - start
  }

  try {
    // What only a first start has to do is done before.
    await startInstalled()
    await startForDevelopment()
    const rounds: number[] = []
    while (rounds.length < ROUNDS) {
      rounds.push((await startInstalled()) / (await startForDevelopment()))
    }
    const file = await makePackage(`${installed.folder}/compressed`, 'stable', NO_KEYS)
    return { start: median(rounds), packageMegabytes: statSync(file).size / 1e6 }
  } finally {
    await installed.remove()
    await developer.close()
    await deployment.close()
  }
}

async function signInScreenOf(page: Page): Promise<number> {
  const { role, name } = SIGN_IN_HEADING
  await page.getByRole(role, { name }).waitFor()
  return page.evaluate<number>(LARGEST_PAINT)
}
