import type { StreamContext } from '../loomwell/streamContext'
import type { ChatDesktop } from './desktop'
import type { ChatStreamReads } from './reads'

/** What the chat streams of one session work with. */
export interface ChatStreamContext extends StreamContext {
  reads: ChatStreamReads
  /** Absent on the web. */
  desktop?: ChatDesktop
}
