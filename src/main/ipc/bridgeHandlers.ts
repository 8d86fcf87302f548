import type { BridgeCaller, HostBridge } from '@loomwell/desktop-host'
import type { BridgeRequestChannel, BridgeRequests } from '@shared/bridge'

/** What a window sends has no type until its handler has looked at it. */
type Unchecked<Args extends readonly unknown[]> = { [Index in keyof Args]: unknown }

/** One handler for each of the channels, with the answer that the channel promises. */
export type BridgeHandlers<Channels extends BridgeRequestChannel = BridgeRequestChannel> = {
  readonly [Channel in Channels]: (
    caller: BridgeCaller,
    ...args: Unchecked<Parameters<BridgeRequests[Channel]>>
  ) => ReturnType<BridgeRequests[Channel]> | Promise<ReturnType<BridgeRequests[Channel]>>
}

export type ChannelsOf<Area extends string> = Extract<BridgeRequestChannel, `${Area}:${string}`>

export function registerBridgeHandlers(bridge: HostBridge, handlers: BridgeHandlers): void {
  for (const [channel, handler] of Object.entries(handlers)) bridge.handle(channel, handler)
}
