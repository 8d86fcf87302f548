import { findBrowser } from '@loomwell/desktop-host'
import { createSampleDeployment } from '@loomwell/sample-deployment'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { browserFlags } from '../../packages/desktop-host/src/chromium/flags'
import { createUser, type UserOfProgram } from '../program/runProgram'
import { connectToBrowser, portFileOf } from '../support/browser'
import { eventually } from '../support/eventually'

const ROUNDS = 5

export interface StartFigures {
  /** From the start of the process to the painted sign-in screen, in ms. */
  signInScreen: number
  /** The same browser with a window that is empty, in ms. */
  emptyWindow: number
}

/** Both start again and again in turn, and the best of each counts: a busy machine only adds. */
export async function measureStart(): Promise<StartFigures> {
  const deployment = await createSampleDeployment()
  const user = await createUser()
  const profile = await mkdtemp(join(tmpdir(), 'empty-window-'))
  const figures = { signInScreen: Infinity, emptyWindow: Infinity }
  try {
    for (let round = 0; round < ROUNDS; round += 1) {
      const emptyWindow = await startEmptyWindow(profile)
      const signInScreen = await startProgram(user, deployment.origin)
      figures.emptyWindow = Math.min(figures.emptyWindow, emptyWindow)
      figures.signInScreen = Math.min(figures.signInScreen, signInScreen)
    }
    return figures
  } finally {
    await user.close()
    await deployment.close()
    await rm(profile, { recursive: true, force: true, maxRetries: 10 })
  }
}

async function startProgram(user: UserOfProgram, deployment: string): Promise<number> {
  const start = Date.now()
  const program = await user.run(`--deployment=${deployment}`)
  await program.page.getByRole('heading', { name: 'Welcome back' }).waitFor()
  const paintedAt = await program.page.evaluate<number>(LARGEST_PAINT)
  await program.quit()
  return paintedAt - start
}

async function startEmptyWindow(profile: string): Promise<number> {
  await rm(portFileOf(profile), { force: true })
  const start = Date.now()
  const browser = spawn(
    findBrowser() ?? '',
    [
      ...browserFlags('empty', profile),
      '--remote-debugging-port=0',
      '--app=data:text/html,<html style="background:ivory">',
    ],
    { stdio: 'ignore' },
  )
  const ended = once(browser, 'exit')
  const connection = await connectToBrowser(profile)
  const page = await eventually(() => firstPage(connection.contexts()[0]?.pages()))
  const paintedAt = await eventually(() => page.evaluate<number>(FIRST_PAINT))
  await connection.close()
  browser.kill()
  await ended
  return paintedAt - start
}

function firstPage(pages: Page[] = []): Page {
  const [page] = pages
  if (page) return page
  throw new Error('There is no window yet.')
}

/** When the page was first painted, on the clock of this machine. */
const FIRST_PAINT = `(() => {
  const [paint] = performance.getEntriesByName('first-paint')
  return performance.timeOrigin + paint.startTime
})()`

/** When the screen that is there now was painted. */
const LARGEST_PAINT = `new Promise((resolve) => {
  new PerformanceObserver((list) => {
    resolve(performance.timeOrigin + list.getEntries().at(-1).startTime)
  }).observe({ type: 'largest-contentful-paint', buffered: true })
})`
