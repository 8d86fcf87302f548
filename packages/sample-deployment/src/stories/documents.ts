import { createHash } from 'node:crypto'
import { SECOND } from '../clock.ts'
import { nameOf, parentOf, type KnowledgeNode } from '../data/knowledge/nodes.ts'
import { actorOf, type KnowledgeStore } from '../data/knowledge/store.ts'
import type { Person } from '../data/people.ts'
import { newId } from '../ids.ts'
import type { StoryAgent } from './agent.ts'

export const sha256 = (text: string): string => createHash('sha256').update(text).digest('hex')

/** What every agent can do with the team's documents. */
export function documentVerbs(
  { pause, show, call }: Pick<StoryAgent, 'pause' | 'show' | 'call'>,
  user: Person,
  knowledge: KnowledgeStore,
  cite: (node: KnowledgeNode, passage: string) => string = () => '',
): Pick<StoryAgent, 'search' | 'read' | 'save'> {
  return {
    async search(words) {
      const activity = {
        activity: 'search',
        tool: 'searchDocuments',
        message: words,
        operation_id: sha256(newId()),
      }
      show({ ...activity, state: 'running' })
      await pause(SECOND)
      await call({ ...activity, state: 'succeeded' })
    },
    async read(name) {
      const node = knowledge.nodes.find(
        (each) =>
          (each.path === name || nameOf(each.path) === name) &&
          knowledge.access(each, user) !== null,
      )
      if (!node) return () => ''
      await call({
        activity: 'file_read',
        tool: 'readDocumentByPath',
        message: 'Read file.',
        path: node.path,
        filename: nameOf(node.path),
        operation_id: newId(),
      })
      return (passage) => cite(node, passage)
    },
    async save(path, content) {
      const known = knowledge.find(path, user)
      const before_revision = known?.revision ?? null
      const source = { source: 'agent' as const }
      if (!known) knowledge.ensureFolder(parentOf(path), user)
      const node = known ?? knowledge.create({ kind: 'document', path, content }, user, source)
      if (known) knowledge.commit(node, content, actorOf(user), source)
      const name = nameOf(path)
      await call({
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
