/*
 * Records what a run produces besides its answer: files as artifact events, documents as changes
 * in the knowledge store. A document is written in the name of the person who owns the run's
 * conversation, then noted in the run's diffs and announced as an activity.
 */
import { isoTime } from '../clock.ts'
import { actorOf } from '../data/knowledge/store.ts'
import type { Run } from '../data/runs.ts'
import { newId } from '../ids.ts'
import type { World } from '../world.ts'
import type { Step } from './agentRunStories.ts'

/** What runs leave behind besides their answers. */
export interface RunOutput {
  file(run: Run, file: Step & { kind: 'file' }): void
  /** Writes a document of the person whose run it is, anew or over what is there. */
  document(run: Run, document: Step & { kind: 'write' }): void
}

export function createRunOutput({
  clock,
  data: { chats, knowledge, person, runs },
}: Pick<World, 'clock' | 'data'>): RunOutput {
  // A run knows only its conversation, so the person is found through that.
  const ownerOf = ({ conversation_id }: Run) =>
    person(chats.conversations.find(({ id }) => id === conversation_id)?.user_id ?? '')

  return {
    file(run, { filename, mediaType, size }) {
      // Describes the file by name, type and size alone; no content is stored here. The status is
      // that of the run at this moment.
      const artifact = {
        ok: true as const,
        artifact_id: newId(),
        filename,
        media_type: mediaType,
        size,
        source_workspace_path: `out/${filename}`,
        created_at: isoTime(clock.now()),
        run_status: run.status,
      }
      runs.append(run, 'artifact', { artifact })
    },
    document(run, { path, content }) {
      const owner = ownerOf(run)
      const known = knowledge.find(path, owner)
      // Has to be read before the commit, or both revisions in the diff would be the same. It
      // stays null for a new document.
      const revision_before = known?.revision ?? null
      const source = { source: 'agent' as const }
      const node = known ?? knowledge.create({ kind: 'document', path, content }, owner, source)
      if (known) knowledge.commit(known, content, actorOf(owner), source)
      run.document_diffs.push({
        document_id: node.id,
        canonical_path: path,
        revision_before,
        revision_after: node.revision,
        has_intervening_writers: false,
        created_at: node.updated_at,
        updated_at: node.updated_at,
      })
      runs.append(run, 'activity', { tool: known ? 'editDocument' : 'createDocument', group: null })
    },
  }
}
