import type { BridgeCaller, HostBridge, HostWindow } from '../host'
import { createListeners, type Listeners } from '../listeners'
import { CLOSED_CHANNEL, isHostChannel } from '../wire'
import type { ReceiveMessage } from './connectedDocument'
import { createPageLink, type PageLink } from './pageLink'

export interface PipeBridge extends HostBridge {
  /** Without a list of channels the page may use them all. */
  link(window: HostWindow, channels?: readonly string[]): PageLink
}

export interface BridgeOptions {
  /** Where the program's own pages seem to come from. */
  origin: string
  /** Belongs to this user alone: long messages lie there for a moment. */
  messageFolder: () => string
}

type Handler = (caller: BridgeCaller, ...args: unknown[]) => unknown

/** Pages reach the program through the browser's debugging pipe, which no other program can open. */
export function createBridge({ origin, messageFolder }: BridgeOptions): PipeBridge {
  const handlers = new Map<string, Handler>()
  const listeners = new Map<string, Listeners<[BridgeCaller, ...unknown[]]>>()

  const isOpen = (channel: string, channels: readonly string[] | undefined) =>
    !channels || isHostChannel(channel) || channels.includes(channel)

  async function callHandler(caller: BridgeCaller, channel: string, args: unknown[]) {
    const handler = handlers.get(channel)
    if (!handler) throw new Error(`Nothing answers on "${channel}".`)
    return handler(caller, ...args)
  }

  const receive =
    (window: HostWindow, channels?: readonly string[]): ReceiveMessage =>
    async (message, reply) => {
      if (!Array.isArray(message)) return
      const [kind, ...rest] = message as unknown[]
      const caller = { window: window.isDestroyed ? null : window, isTopFrame: true }
      if (kind === 'note') {
        const [channel, ...args] = rest
        if (!isOpen(String(channel), channels)) return
        listeners.get(String(channel))?.emit(caller, ...args)
      } else if (kind === 'request') {
        const [id, channel, ...args] = rest
        if (typeof id !== 'number') return
        try {
          if (!isOpen(String(channel), channels)) throw new Error(CLOSED_CHANNEL)
          const value = await callHandler(caller, String(channel), args)
          reply(value === undefined ? ['answer', id] : ['answer', id, value])
        } catch (error) {
          reply(['failure', id, error instanceof Error ? error.message : String(error)])
        }
      }
    }

  return {
    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`"${channel}" has a handler already.`)
      handlers.set(channel, handler)
      return () => {
        if (handlers.get(channel) === handler) handlers.delete(channel)
      }
    },
    on(channel, listener) {
      const known = listeners.get(channel) ?? createListeners()
      listeners.set(channel, known)
      return known.add(listener)
    },
    link: (window, channels) =>
      createPageLink({ origin, messageFolder, receive: receive(window, channels) }),
  }
}
