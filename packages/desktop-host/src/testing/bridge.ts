import type { BridgeCaller, HostBridge } from '../host'
import { createListeners, type Listeners } from '../listeners'
import { read, write } from '../wire'
import type { TestPage, TestWindow } from './window'

/** The bridge without a browser. Values cross in the same form as over the real one. */
export function createTestBridge(): { bridge: HostBridge; page: TestPage } {
  const handlers = new Map<string, (caller: BridgeCaller, ...args: unknown[]) => unknown>()
  const listeners = new Map<string, Listeners<[BridgeCaller, ...unknown[]]>>()

  const callerOf = (window: TestWindow): BridgeCaller => ({
    window: window.isDestroyed ? null : window,
    isTopFrame: true,
  })

  const copy = (values: unknown[]) =>
    (read(new Uint8Array(Buffer.concat(write(['note', '', ...values])))) as unknown[]).slice(2)

  return {
    bridge: {
      handle(channel, handler) {
        if (handlers.has(channel)) throw new Error(`"${channel}" has a handler already.`)
        handlers.set(channel, handler)
        return () => void handlers.delete(channel)
      },
      on(channel, listener) {
        const known = listeners.get(channel) ?? createListeners()
        listeners.set(channel, known)
        return known.add(listener)
      },
    },
    page: {
      copy,
      async request(window, channel, args) {
        const handler = handlers.get(channel)
        if (!handler) throw new Error(`Nothing answers on "${channel}".`)
        const answer = await handler(callerOf(window), ...copy(args))
        return answer === undefined ? undefined : copy([answer])[0]
      },
      note(window, channel, args) {
        listeners.get(channel)?.emit(callerOf(window), ...copy(args))
      },
    },
  }
}
