import type { StreamingText } from './useGrowing'
import './MarkdownMessage.css'

/** A text as it was written, for those whose formatting would take too long to draw. */
export function PlainText({ text }: { text: string | StreamingText }) {
  const { settled, end } = typeof text === 'string' ? { settled: text, end: '' } : text
  return (
    <div className="message-content message-content--plain">
      <p>
        {settled}
        {end}
      </p>
    </div>
  )
}
