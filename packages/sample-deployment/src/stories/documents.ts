/*
 * Builds the document verbs of an agent on top of the knowledge store and the pause, show and call
 * it is given. Changes go to the store first and are then reported as a call, so that the report
 * can name the revisions before and after. Everything happens in the name of one person: lookups
 * and commits take that user, while the source says that an agent did it.
 */
import { SECOND } from '../clock.ts'
import { nameOf, parentOf, type KnowledgeNode } from '../data/knowledge/nodes.ts'
import { actorOf, type KnowledgeStore } from '../data/knowledge/store.ts'
import type { Person } from '../data/people.ts'
import { newId } from '../ids.ts'
import { sha256 } from '../sha256.ts'
import type { StoryAgent } from './agent.ts'

/** What every agent can do with the team's documents. */
export function documentVerbs(
  { pause, show, call }: Pick<StoryAgent, 'pause' | 'show' | 'call'>,
  user: Person,
  knowledge: KnowledgeStore,
  cite: (node: KnowledgeNode, passage: string) => string = () => '',
): Pick<StoryAgent, 'search' | 'read' | 'save' | 'edit' | 'createFolder'> {
  const source = { source: 'agent' as const }

  /** Wherever it is by now. */
  const named = (name: string) =>
    knowledge.nodes.find(
      (each) =>
        (each.path === name || nameOf(each.path) === name) && knowledge.access(each, user) !== null,
    )

  // Has to run after the store was changed, since it reads the new revision from the node. A null
  // before_revision means that there was no document, and turns the report from edited into
  // created.
  async function showChange(node: KnowledgeNode, before_revision: string | null) {
    const name = nameOf(node.path)
    const isNew = before_revision === null
    await call({
      activity: 'file_change',
      type: 'document',
      tool: isNew ? 'createDocument' : 'editDocument',
      action: isNew ? 'created' : 'edited',
      message: `${isNew ? 'Created' : 'Edited'} ${name}`,
      path: node.path,
      filename: name,
      content_type: 'text/markdown',
      operation_id: newId(),
      comparison_ref: { node_id: node.id, before_revision, after_revision: node.revision },
    })
  }

  return {
    async search(words, tool = 'searchDocuments') {
      // Both reports share this object, so the running call and the finished one carry the same
      // operation_id.
      const activity = {
        activity: 'search',
        tool,
        message: words,
        operation_id: sha256(newId()),
      }
      show({ ...activity, state: 'running' })
      await pause(SECOND)
      await call({ ...activity, state: 'succeeded' })
    },
    async read(name) {
      const node = named(name)
      // A document that is missing or closed to the user shows no call, and quoting from it gives
      // an empty citation.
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
      // Taken before the commit, because the node carries the new revision afterwards.
      const before_revision = known?.revision ?? null
      if (!known) knowledge.ensureFolder(parentOf(path), user)
      const node = known ?? knowledge.create({ kind: 'document', path, content }, user, source)
      // A new document got its content from create, so only a known one needs a commit.
      if (known) knowledge.commit(node, content, actorOf(user), source)
      await showChange(node, before_revision)
    },
    async edit(path, before, after) {
      // Somebody may have moved it.
      const moved = knowledge.find(path, user) ? undefined : named(nameOf(path))
      // If no document of that name is found either, the given path is opened, and open decides
      // what a missing document means.
      const { node } = knowledge.open(moved?.path ?? path, user)
      // The change may have been made before. To go from 12 to 15 in a text that already says 15,
      // this first commits 12 again, so that the edit below has something to change.
      if (node.content.includes(after)) {
        knowledge.commit(node, node.content.replace(after, before), actorOf(user), source)
      }
      // Read after the step back above, so that the comparison shows just the edit itself.
      const before_revision = node.revision
      // Where the old passage is not found, the new one goes to the end, after a blank line.
      const content = node.content.includes(before)
        ? node.content.replace(before, after)
        : `${node.content.trimEnd()}\n\n${after}\n`
      knowledge.commit(node, content, actorOf(user), source)
      await showChange(node, before_revision)
    },
    async createFolder(path) {
      knowledge.ensureFolder(path, user)
      const name = nameOf(path)
      await call({
        activity: 'file_change',
        type: 'folder',
        tool: 'createDirectory',
        action: 'created',
        message: `Created ${name}`,
        path,
        filename: name,
        operation_id: newId(),
      })
    },
  }
}
