/*
 * Turns the events of a run into lines of text in one pass. wordsOf picks the words of an event,
 * and runLogLines adds them to the last line or begins a new one.
 */
import type { AgentRunEvent } from '@renderer/services/loomwell/agentRuns/events'
import { runText, streamedText } from './runText'

const TEXT_LIMIT = 2000

export interface RunLogLine {
  id: string
  kind: AgentRunEvent['kind']
  createdAt: string
  text: string
}

/** A line for every event that has words. Pieces of one answer share a line: alone, their Markdown is broken. */
export function runLogLines(events: readonly AgentRunEvent[]): readonly RunLogLine[] {
  const lines: RunLogLine[] = []
  let isNewAttempt = false
  for (const event of events) {
    const { id, kind, created_at: createdAt } = event
    const text = wordsOf(event)
    const last = lines.at(-1)
    // Noted before events without words are skipped, because a reset has none itself. It holds
    // until the next event with words has its line.
    if (kind === 'attempt_reset') isNewAttempt = true
    if (!text) continue
    if (kind === 'output_delta' && last?.kind === kind && !isNewAttempt) last.text += text
    else lines.push({ id, kind, createdAt, text })
    isNewAttempt = false
  }
  // Blank lines go only now: a piece of white space alone may be the gap between two words of an
  // answer.
  return lines.filter(({ text }) => text.trim())
}

function wordsOf({ kind, data }: AgentRunEvent): string | undefined {
  switch (kind) {
    case 'output_delta':
      return streamedText(data.delta)
    case 'result':
      return runText(data.final_response)
    case 'activity':
      return [runText(data.tool, TEXT_LIMIT), runText(data.group, TEXT_LIMIT)]
        .filter(Boolean)
        .join(' · ')
    case 'approval':
    case 'steering':
    case 'error':
      return runText(data.message, TEXT_LIMIT)
    case 'status':
      return data.status
    default:
      return undefined
  }
}
