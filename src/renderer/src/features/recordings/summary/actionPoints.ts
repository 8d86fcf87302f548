/**
 * Turns action point text into typed lines, trimmed and without the blank ones: those that begin
 * with "@" are owners, those with a checkbox are actions, and the rest is plain text.
 */
export type ActionPointLine =
  | { kind: 'owner' | 'text'; text: string }
  | {
      kind: 'action'
      text: string
      isDone: boolean
      /** Its place among the actions: so the main process counts them. */
      index: number
    }

/**
 * "- [x] Call" gives the mark "x" and the text "Call"; the bullet may be missing, the text may
 * not.
 */
const ACTION = /^(?:[-*]\s*)?\[([ xX])\]\s+(.+)$/

export function parseActionPoints(text: string): ActionPointLine[] {
  let actions = 0
  return text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean)
    .map((line) => {
      if (line.startsWith('@')) return { kind: 'owner', text: line }
      const [, mark, action] = ACTION.exec(line) ?? []
      if (!mark || !action) return { kind: 'text', text: line }
      return { kind: 'action', text: action, isDone: mark !== ' ', index: actions++ }
    })
}
