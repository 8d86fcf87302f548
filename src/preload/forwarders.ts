import type { PageHost } from '@loomwell/desktop-host/page'
import type {
  Ask,
  BridgeEventChannel,
  BridgeNoteChannel,
  BridgeRequestChannel,
  Listen,
} from '@shared/bridge'

/** Members of the bridge objects, each bound to one channel. */
export interface Forwarders {
  ask<Channel extends BridgeRequestChannel>(channel: Channel): Ask<Channel>
  listen<Channel extends BridgeEventChannel>(channel: Channel): Listen<Channel>
  note(channel: BridgeNoteChannel): () => void
}

/** The main process's handlers are compiled against the same channels, so their answers fit. */
export const createForwarders = (host: Pick<PageHost, 'request' | 'on' | 'note'>): Forwarders => ({
  ask:
    (channel) =>
    (...args) =>
      host.request(channel, ...args) as ReturnType<Ask<typeof channel>>,
  listen: (channel) => (listener) =>
    host.on(channel, (...payload) => listener(...(payload as Parameters<typeof listener>))),
  note: (channel) => () => host.note(channel),
})
