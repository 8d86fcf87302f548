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

type FirstChannel = 'document-window:get-bootstrap' | 'instances:list' | 'personalValues:read'

/**
 * Asks at once for what the page needs before its first frame: the answer is there when the page's scripts are.
 * The first caller gets it, unless `changed` has told of something newer.
 */
export function askAhead<Channel extends FirstChannel>(
  host: Pick<PageHost, 'request' | 'on' | 'note'>,
  channel: Channel,
  changed?: BridgeEventChannel,
): () => ReturnType<Ask<Channel>> {
  const ask = () => host.request(channel) as ReturnType<Ask<Channel>>
  let ahead: ReturnType<Ask<Channel>> | null = ask()
  ahead.catch(() => {
    // Whoever takes it hears of it.
  })
  if (changed) host.on(changed, () => (ahead = null))
  return () => {
    const answer = ahead ?? ask()
    ahead = null
    return answer
  }
}
