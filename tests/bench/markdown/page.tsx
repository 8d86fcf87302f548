import '@renderer/kit/styles/index.css'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { MarkdownMessage, type StreamingText } from '@renderer/features/markdown'
import { SENTENCE, textOf } from './longText'

const words = SENTENCE.split(' ')
const wordAt = (at: number) => `${words[at % words.length]}${at % 90 === 89 ? '\n\n' : ' '}`

/** As many characters at the end as the model of a turn may still take back. */
const OPEN = 256

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))

/** What each word that is added costs, in ms, from its arrival until the page is laid out. */
async function measureWords(kilobytes: number, count: number): Promise<number[]> {
  const scroller = document.createElement('main')
  scroller.style.cssText = 'height: 100vh; overflow: auto; padding: 0 calc(50% - 340px)'
  document.body.replaceChildren(scroller)
  const root = createRoot(scroller)
  let text: StreamingText = { settled: textOf(kilobytes), end: '' }
  const draw = () => {
    flushSync(() => root.render(<MarkdownMessage text={text} renderChatBlocks />))
    scroller.scrollTop = scroller.scrollHeight
  }
  draw()
  const costs: number[] = []
  for (let at = 0; at < count; at++) {
    if (at % 4 === 0) await nextFrame()
    const start = performance.now()
    const end = text.end + wordAt(at)
    const cut = end.length > 2 * OPEN ? end.length - OPEN : 0
    text = { settled: text.settled + end.slice(0, cut), end: end.slice(cut) }
    draw()
    costs.push(performance.now() - start)
  }
  root.unmount()
  return costs
}

Object.assign(globalThis, { measureWords })
