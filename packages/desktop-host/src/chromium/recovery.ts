import { setTimeout as sleep } from 'node:timers/promises'
import { withPatience } from '../patience'
import type { ProtocolSession } from './protocol'

const CRASH_LOOP_MS = 30_000

/** Returns whether something that crashed is to be tried again: not when it has only just been. */
export function createRecovery(): () => boolean {
  let last = -Infinity
  return () => {
    const now = performance.now()
    const isRepeated = now - last < CRASH_LOOP_MS
    last = now
    return !isRepeated
  }
}

const QUESTION_PAUSE_MS = 15_000
/**
 * A text of many megabytes keeps a slow machine busy for half a minute, and people may want to read it. Longer than
 * `CRASH_LOOP_MS`, so that a window never gives up a page for being stuck again.
 */
const STUCK_MS = 60_000

/**
 * Ends a page whenever it has answered nothing for so long that it hardly ever will, whatever keeps it busy. Nobody could
 * even close its window: the browser waits without an end for a page that the program holds.
 */
export async function endWhenStuck(
  page: ProtocolSession,
  browser: ProtocolSession,
  onStuck: () => void,
): Promise<void> {
  let isOpen = true
  page.onEnded(() => (isOpen = false))
  // One that was left as it crashed answers nothing either. Drawings had no part in that.
  let hasCrashed = false
  page.on('Inspector.targetCrashed', () => (hasCrashed = true))
  page.on('Inspector.targetReloadedAfterCrash', () => (hasCrashed = false))
  const ignoreFailure = () => {
    // That is an answer, too.
  }
  while (isOpen) {
    await sleep(QUESTION_PAUSE_MS)
    if (hasCrashed) continue
    const answer = page.send('Runtime.evaluate', { expression: '0' }).catch(ignoreFailure)
    const ask = () => browser.send('Browser.getVersion')
    await withPatience(answer, STUCK_MS, ask, 'The page is stuck.').catch(() => {
      if (hasCrashed) return
      onStuck()
      page.send('Page.crash').catch(ignoreFailure)
    })
  }
}
