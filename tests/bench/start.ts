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
import { signIn } from '../support/signIn'
import { median, middleHalf, type Spread } from './median'

const ROUNDS = 15
/** Both starts are over by then, and the browser still knows when it painted what. */
export const LEAVE_ALONE_MS = 2500

/** How long a start takes, as a multiple of what the same browser takes to a window that is empty. */
export interface StartFigure {
  result: number
  spread: Spread
}

export interface StartFigures {
  signInScreen: StartFigure
  /** For somebody who is signed in: until they can type. */
  workspace: StartFigure
}

/**
 * From the launch to the painted screen. An empty window opens before and after each start, so that both meet the
 * same machine, however that changes meanwhile.
 */
export async function measureStart(): Promise<StartFigures> {
  const deployment = await createSampleDeployment()
  const visitor = await createUser({ leaveAloneMs: LEAVE_ALONE_MS })
  const member = await createUser({ leaveAloneMs: LEAVE_ALONE_MS })
  const profile = await mkdtemp(join(tmpdir(), 'empty-window-'))
  const toSignIn = () => startProgram(visitor, deployment.origin, SIGN_IN_HEADING)
  const toWorkspace = () => startProgram(member, deployment.origin, COMPOSER)
  const signInScreen: number[] = []
  const workspace: number[] = []
  try {
    // What only a first start has to do is done before.
    await startEmptyWindow(profile)
    await toSignIn()
    const first = await member.run(`--deployment=${deployment.origin}`)
    await signIn(first.page)
    await first.quit()
    await toWorkspace()
    let before = await startEmptyWindow(profile)
    async function compare(start: () => Promise<number>) {
      const time = await start()
      const after = await startEmptyWindow(profile)
      const multiple = (2 * time) / (before + after)
      before = after
      return multiple
    }
    while (workspace.length < ROUNDS) {
      signInScreen.push(await compare(toSignIn))
      workspace.push(await compare(toWorkspace))
    }
    return { signInScreen: figureOf(signInScreen), workspace: figureOf(workspace) }
  } finally {
    await visitor.close()
    await member.close()
    await deployment.close()
    await rm(profile, { recursive: true, force: true, maxRetries: 10 })
  }
}

const figureOf = (multiples: readonly number[]): StartFigure => ({
  result: median(multiples),
  spread: middleHalf(multiples),
})

export const SIGN_IN_HEADING = { role: 'heading', name: 'Welcome back' } as const
const COMPOSER = { role: 'textbox', name: 'Ask Loomwell' } as const

async function startProgram(
  user: UserOfProgram,
  deployment: string,
  { role, name }: typeof SIGN_IN_HEADING | typeof COMPOSER,
): Promise<number> {
  const start = Date.now()
  const program = await user.run(`--deployment=${deployment}`)
  await program.page.getByRole(role, { name }).waitFor()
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
export const LARGEST_PAINT = `new Promise((resolve) => {
  new PerformanceObserver((list) => {
    resolve(performance.timeOrigin + list.getEntries().at(-1).startTime)
  }).observe({ type: 'largest-contentful-paint', buffered: true })
})`
