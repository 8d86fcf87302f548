import { findBrowser } from '@loomwell/desktop-host'
import { createSampleDeployment } from '@loomwell/sample-deployment'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { browserFlags } from '../../packages/desktop-host/src/chromium/flags'
import { createUser, type UserOfProgram } from '../program/runProgram'
import { connectToBrowser, portFileOf } from '../support/browser'
import { eventually } from '../support/eventually'
import { median } from './median'

const ROUNDS = 11
/** Both starts are over by then, and the browser still knows when it painted what. */
const LEAVE_ALONE_MS = 2500

/**
 * How many times as long the program takes to its painted sign-in screen as the same browser to a
 * window that is empty. They start in turn, so that both meet the same machine.
 */
export async function measureStart(): Promise<number> {
  const deployment = await createSampleDeployment()
  const user = await createUser({ leaveAloneMs: LEAVE_ALONE_MS })
  const profile = await mkdtemp(join(tmpdir(), 'empty-window-'))
  const ratios: number[] = []
  try {
    // What only a first start has to do is done before.
    await startEmptyWindow(profile)
    await startProgram(user, deployment.origin)
    while (ratios.length < ROUNDS) {
      const emptyWindow = await startEmptyWindow(profile)
      ratios.push((await startProgram(user, deployment.origin)) / emptyWindow)
    }
    return median(ratios)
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
  await sleep(LEAVE_ALONE_MS)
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
