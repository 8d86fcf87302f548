import { syncBuiltinESMExports } from 'node:module'
import timers from 'node:timers/promises'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ProtocolSession } from './protocol'
import { endWhenStuck } from './recovery'

beforeEach(() => {
  const { setTimeout: wait } = timers
  vi.spyOn(timers, 'setTimeout').mockImplementation((_ms, ...rest) => wait(0, ...rest))
  syncBuiltinESMExports()
})
afterEach(() => {
  vi.restoreAllMocks()
  syncBuiltinESMExports()
})

it.each([
  ['is busy for ever', [], 1],
  ['was left as it crashed', ['Inspector.targetCrashed'], 0],
  ['is busy after a crash', ['Inspector.targetCrashed', 'Inspector.targetReloadedAfterCrash'], 1],
])('ends a page only when it is stuck: one that %s', async (_case, news, ends) => {
  const heard = new Map<string, () => void>()
  let close = () => {}
  const page = {
    send: () => new Promise(() => {}),
    on: (event: string, listener: () => void) => heard.set(event, listener),
    onEnded: (listener: () => void) => (close = listener),
  } as unknown as ProtocolSession
  const browser = { send: () => Promise.resolve() } as unknown as ProtocolSession
  const onStuck = vi.fn(() => close())
  const watching = endWhenStuck(page, browser, onStuck)
  for (const event of news) heard.get(event)?.()
  // An hour of pauses.
  for (let pause = 0; pause < 1000; pause += 1) await timers.setTimeout(0)
  close()
  await watching
  expect(onStuck).toHaveBeenCalledTimes(ends)
})
