import { useId, useState } from 'react'
import './CommandBlock.css'

const PREVIEW_LINES = 4
const PREVIEW_LENGTH = 400

/** The beginning of a long command; null when the whole command is short enough. */
function previewOf(command: string, lines: readonly string[]): string | null {
  if (lines.length <= PREVIEW_LINES && command.length <= PREVIEW_LENGTH) return null
  const beginning = lines.slice(0, PREVIEW_LINES).join('\n').slice(0, PREVIEW_LENGTH)
  return `${beginning.trimEnd()}\n…`
}

/** A shell command as it ran; a long one shows its beginning first. */
export function CommandBlock({ command }: { command: string }) {
  const id = useId()
  const [isWhole, setIsWhole] = useState(false)
  const lines = command.split('\n')
  const preview = previewOf(command, lines)
  return (
    <>
      <pre id={id} className="command-block">
        {isWhole ? command : (preview ?? command)}
      </pre>
      {preview !== null && (
        <button
          type="button"
          className="command-toggle"
          aria-expanded={isWhole}
          aria-controls={id}
          onClick={() => setIsWhole(!isWhole)}
        >
          {isWhole ? 'Show less' : `Show full command (${lines.length} lines)`}
        </button>
      )}
    </>
  )
}
