import type { Element, Nodes } from 'hast'
import { attribute, box, complete, isTag, textOf } from './build'

/** What one person said; the name of whoever goes on speaking is dimmed. */
function buildTurn(note: Element, before?: Element): Element | undefined {
  const who = attribute(note, 'who')
  const body = textOf(note)
  if (!who || !body) return undefined
  const when = attribute(note, 'when')
  const goesOn = before !== undefined && attribute(before, 'who') === who
  return box('div', 'cb-note-turn', [
    box('div', goesOn ? 'cb-note-who cont' : 'cb-note-who', [
      box('b', '', [who]),
      when && ` · ${when}`,
    ]),
    box('p', 'cb-note-body', [body]),
  ])
}

export function buildNote(note: Element): Element | undefined {
  const turn = buildTurn(note)
  return turn && box('div', 'cb-block cb-note', [turn])
}

/** Notes with only blanks between them are one conversation, if all of them are whole. */
export function joinNotes(nodes: readonly Nodes[]): Nodes[] {
  const joined: Nodes[] = []
  for (let at = 0; at < nodes.length; at++) {
    const end = endOfRun(nodes, at)
    const run = nodes.slice(at, end + 1)
    const notes = run.filter((node) => isTag(node, 'note'))
    const turns =
      notes.length > 1 && complete(notes.map((note, i) => buildTurn(note, notes[i - 1])))
    joined.push(...(turns ? [box('div', 'cb-block cb-thread', turns)] : run))
    at = end
  }
  return joined
}

/** The last of the notes that begin here, or the place itself. */
function endOfRun(nodes: readonly Nodes[], start: number): number {
  let end = start
  if (!isTag(nodes[start], 'note')) return end
  for (let at = start + 1; at < nodes.length; at++) {
    const node = nodes[at]
    if (isTag(node, 'note')) end = at
    else if (node?.type !== 'text' || node.value.trim()) break
  }
  return end
}
