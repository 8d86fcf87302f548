/*
 * Lets an agent search, read, cite and save documents on behalf of the person whose turn it is.
 * Each deed goes through act, which takes its time, logs it and keeps it in the workbook, where
 * citations gather as well. Reading gives back a function, so passages can be cited later without
 * looking the document up again.
 */
import { createHash } from 'node:crypto'
import { SECOND } from '../../clock.ts'
import { nameOf, type KnowledgeNode } from '../../data/knowledge/nodes.ts'
import { actorOf } from '../../data/knowledge/store.ts'
import { newId } from '../../ids.ts'
import type { Workplace } from './agent.ts'

export interface DocumentHands {
  search(words: string): Promise<void>
  /** Reads a document and gives back what cites a passage of it. */
  read(name: string): Promise<(passage: string) => string>
  /** Writes a document of the person's own, anew or over what is there. */
  save(name: string, content: string): Promise<void>
}

export const sha256 = (text: string): string => createHash('sha256').update(text).digest('hex')

export function documentHands({
  act,
  log,
  pause,
  turn,
  workbook,
  world,
}: Workplace): DocumentHands {
  const { knowledge } = world.data
  const { user } = turn

  function cite(node: KnowledgeNode, passage: string): string {
    const reference_id = sha256(node.id + passage).slice(0, 10)
    // Lines count from 1. A passage that no single line contains gives 0 here, which is raised to
    // 1.
    const line = Math.max(
      1,
      node.content.split('\n').findIndex((each) => each.includes(passage)) + 1,
    )
    // The same passage of the same document has the same id, so it is listed once and keeps its
    // first index.
    if (!workbook.citations.some((citation) => citation.reference_id === reference_id)) {
      workbook.citations.push({
        type: 'loomwell_document',
        reference_id,
        index: workbook.citations.length + 1,
        document: { id: node.id, path: node.path, title: nameOf(node.path).replace(/\.md$/, '') },
        locator: { quote: passage, line_start: line, line_end: line },
      })
    }
    return `[cite:${reference_id}]`
  }

  return {
    async search(words) {
      const deed = {
        activity: 'search',
        tool: 'searchDocuments',
        message: words,
        operation_id: sha256(newId()),
      }
      // The running state goes to the log alone; act then keeps the finished search under the same
      // operation id.
      log.record(turn.id, 'activity', { ...deed, state: 'running' })
      await pause(SECOND)
      await act({ ...deed, state: 'succeeded' })
    },
    async read(name) {
      const node = knowledge.nodes.find(
        (each) => nameOf(each.path) === name && knowledge.access(each, user) !== null,
      )
      // Without a readable document of that name nothing is shown, and citing gives an empty text,
      // so a story need not check.
      if (!node) return () => ''
      // Looks at type because act stores the activity's name there. After two reads the next one
      // says 'read file: 3'.
      const count = workbook.activities.filter(({ type }) => type === 'file_read').length + 1
      await act({
        activity: 'file_read',
        tool: 'readDocument',
        message: `read file: ${count}`,
        path: node.path,
        filename: name,
        operation_id: newId(),
      })
      return (passage) => cite(node, passage)
    },
    async save(name, content) {
      const path = `~/${name}`
      const known = knowledge.find(path, user)
      // Taken before the commit, since the node may carry its new revision afterwards. For a new
      // document it is null.
      const before_revision = known?.revision ?? null
      const source = { source: 'agent' as const }
      const node = known ?? knowledge.create({ kind: 'document', path, content }, user, source)
      // A new document already got its content from create, so only a known one needs a commit.
      if (known) knowledge.commit(node, content, actorOf(user), source)
      await act({
        activity: 'file_change',
        type: 'document',
        tool: known ? 'editDocument' : 'createDocument',
        action: known ? 'edited' : 'created',
        message: `${known ? 'Edited' : 'Created'} ${name}`,
        path,
        filename: name,
        operation_id: newId(),
        comparison_ref: { node_id: node.id, before_revision, after_revision: node.revision },
      })
    },
  }
}
