/** Control characters except tab, line feed and carriage return. */
const CONTROLS = /[^\P{Cc}\t\n\r\x80-\x9f]/gu

/** A piece of a longer text: it keeps its white space, so that pieces join exactly. */
export const streamedText = (text: string): string => text.replace(CONTROLS, '')

/** What a run says, fit to be shown; undefined when nothing is left of it. */
export const runText = (text: string | null | undefined, limit?: number): string | undefined =>
  streamedText(text ?? '')
    .trim()
    .slice(0, limit) || undefined

const TASK_LIMIT = 16_000
export const runTask = (task: string): string =>
  runText(task, TASK_LIMIT) ?? 'No delegated task recorded.'
