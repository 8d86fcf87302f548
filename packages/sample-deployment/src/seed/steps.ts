/*
 * Turns the scripted steps and quotes of a conversation into the records that a real agent would
 * leave. `activity` describes one search, read or edit, and for an edit it also changes the
 * document, so calling it is not free of effects. `citationsOf` looks quotes up in the documents
 * as they stand when it is called.
 */
import { createHash } from 'node:crypto'
import type { Citation } from '../data/chats.ts'
import { nameOf } from '../data/knowledge/nodes.ts'
import { actorOf } from '../data/knowledge/store.ts'
import type { Person } from '../data/people.ts'
import { newId } from '../ids.ts'
import type { World } from '../world.ts'
import type { Step, Turn } from './conversations.ts'
import { fillDates } from '../dates.ts'
import { backdate } from './knowledge.ts'

const operationId = (name: string) => createHash('sha256').update(name).digest('hex')

/** What an agent's steps left behind: entries of its work, quotes, and a changed document. */
export function createSteps({ clock, data: { knowledge } }: World) {
  const now = clock.now()

  /** What a step left in the work history, as the deployment writes it. */
  function activity(step: Exclude<Step, { think: string }>, user: Person, at: number) {
    // The time is part of the hash, so the same step taken twice at different times gets two ids.
    const operation_id = operationId(`${JSON.stringify(step)} ${at}`)
    if ('search' in step) {
      return {
        type: 'search',
        tool: 'searchDocuments',
        state: 'succeeded',
        message: fillDates(step.search, now),
        operation_id,
      }
    }
    // Searches have returned above and thoughts are excluded by the type, which leaves reads and
    // edits.
    const path = 'read' in step ? step.read : step.edited
    const file = { path, filename: nameOf(path), operation_id }
    if ('read' in step) {
      return {
        type: 'file_read',
        tool: 'readDocumentByPath',
        message: 'Read file.',
        call_id: newId(),
        ...file,
      }
    }
    return {
      type: 'file_change',
      tool: 'editDocument',
      action: 'edited',
      message: `Edited ${nameOf(path)}`,
      entity_type: 'document',
      content_type: 'text/markdown',
      comparison_ref: editByAgent(path, user, at),
      ...file,
    }
  }

  /** Writes the document as it stands once more, over a version that lacked its open points. */
  function editByAgent(path: string, user: Person, at: number) {
    const { node } = knowledge.open(path, user)
    const after = node.content
    // Keeps the dividing line of the first table and puts a single row in place of all its rows.
    // The commit below brings the full text back, so the comparison shows the rows as added by the
    // agent.
    node.content = after.replace(/(\| -+ \|.*\n)(\|.*\n)+/, '$1| Certificate | Ines | soon |\n')
    node.revisions[node.revision] = node.content
    // Has to be read before the commit, which moves the node on to its next revision.
    const before_revision = node.revision
    knowledge.commit(node, after, actorOf(user), { source: 'agent' })
    backdate(node, at)
    return { node_id: node.id, before_revision, after_revision: node.revision }
  }

  function citationsOf({ quotes = [] }: Turn, user: Person): Citation[] {
    return quotes.map(([path, quote], position) => {
      const { node } = knowledge.open(path, user)
      // Lines count from 1. A quote that isn't found within a single line gives -1 + 1 = 0, so 0
      // means no place.
      const line = node.content.split('\n').findIndex((text) => text.includes(quote)) + 1
      return {
        type: 'loomwell_document',
        index: position + 1,
        reference_id: node.id.replaceAll('-', '').slice(0, 10),
        document: { id: node.id, path, title: /^# (.+)$/m.exec(node.content)?.[1] ?? nameOf(path) },
        locator: { quote, line_start: line, line_end: line },
      }
    })
  }

  return { activity, citationsOf }
}
