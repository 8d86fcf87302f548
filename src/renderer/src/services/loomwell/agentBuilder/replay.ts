/*
 * Collects the events of one chat page by page and throws InvalidAnswerError when their numbers
 * leave a gap.
 */
import { InvalidAnswerError } from '../invalidAnswer'
import type { BuilderClient } from './builderClient'
import type { BuilderV2Event } from './events'

/** Reads all events of a chat after a number, up to the newest one at the first page. Nothing is ever missing. */
export async function readBuilderEvents(
  client: Pick<BuilderClient, 'listBuilderEvents'>,
  chatId: string,
  afterSeq: number,
  signal: AbortSignal,
): Promise<BuilderV2Event[]> {
  const events: BuilderV2Event[] = []
  // Moves with the events taken, whereas afterSeq stays the fixed lower limit.
  let cursor = Math.max(0, afterSeq)
  let highWatermark: number | undefined
  for (;;) {
    const page = await client.listBuilderEvents(chatId, cursor, highWatermark)
    // The client is not given the signal, so an abort during a request takes effect here, before
    // the page is used.
    signal.throwIfAborted()
    // Keeps the first page's mark, so events added during the read do not extend it.
    highWatermark ??= page.high_watermark
    for (const event of page.events) {
      if (event.chat_id !== chatId || event.seq <= afterSeq) continue
      // After 4 only 5 will do: 6 would leave a gap, and a second 4 is a repeat.
      if (event.seq !== cursor + 1)
        throw new InvalidAnswerError('Builder v2 replay sequence is not contiguous.')
      events.push(event)
      cursor = event.seq
    }
    if (!page.has_more) return events
    const { next_seq, high_watermark } = page
    if (page.events.length === 0 || next_seq < cursor || next_seq > high_watermark)
      throw new InvalidAnswerError('Builder v2 replay cursor did not advance.')
  }
}
