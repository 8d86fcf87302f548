import { whenIdle } from '@renderer/kit/lib/whenIdle'
import { lengthOfHead } from './markdown/frontMatter'
import { forgetAhead, parseAhead } from './markdown/parseMarkdown'

/** Reads a text for the editor while nothing else is to be done, and keeps what it has read until the signal. */
export function readAhead(text: string, signal: AbortSignal): void {
  if (signal.aborted) return
  const body = text.slice(lengthOfHead(text))
  const readOn = () => {
    if (parseAhead(body)) cancel = whenIdle(readOn)
  }
  let cancel = whenIdle(readOn)
  signal.addEventListener('abort', () => {
    cancel()
    forgetAhead()
  })
}
