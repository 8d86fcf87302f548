import type { BridgeCaller, HostBridge, HostWindow } from '@loomwell/desktop-host'
import type { BridgeRequestChannel, BridgeRequests } from '@shared/bridge'

/** What a window sends has no type until its handler has looked at it. */
type Unchecked<Args extends readonly unknown[]> = { [Index in keyof Args]: unknown }

/** The page that asks, in a window whose role is known. */
export interface PageCaller extends BridgeCaller {
  readonly window: HostWindow
}

/** One handler for each of the channels, with the answer that the channel promises. */
export type BridgeHandlers<Channels extends BridgeRequestChannel = BridgeRequestChannel> = {
  readonly [Channel in Channels]: (
    caller: PageCaller,
    ...args: Unchecked<Parameters<BridgeRequests[Channel]>>
  ) => ReturnType<BridgeRequests[Channel]> | Promise<ReturnType<BridgeRequests[Channel]>>
}

export type ChannelsOf<Area extends string> = Extract<BridgeRequestChannel, `${Area}:${string}`>

export function registerBridgeHandlers(bridge: HostBridge, handlers: BridgeHandlers): void {
  const byChannel: Record<string, (caller: PageCaller, ...args: unknown[]) => unknown> = handlers
  for (const [channel, handler] of Object.entries(byChannel)) {
    bridge.handle(channel, ({ window, ...caller }, ...args) => {
      // Without its window nobody can tell what the page was allowed to do.
      if (!window) throw new Error('The window is closed.')
      return handler({ ...caller, window }, ...args)
    })
  }
}
