import {
  anything,
  byMember,
  flag,
  having,
  listOf,
  nullable,
  oneOf,
  text,
  type Checked,
} from '@shared/json/checks'
import type { CommandName } from '@shared/loomwellProtocol/commands'
import { CLIENT_ID } from '../clientId'
import { admit } from '../invalidAnswer'
import { readContextArgs, type ReadContext } from '../readContext'
import type { LoomwellTransport } from '../transport'

const isDocument = having(
  {
    id: text,
    path: text,
    content: text,
    /** Names this state of the content. Only the deployment knows what it means. */
    revision: text,
  },
  {
    title: nullable(text),
    /** "yaml" marks a YAML document. */
    contentType: nullable(text),
    displayName: nullable(text),
    classification: nullable(text),
    classificationSource: nullable(text),
    inheritedFromPath: nullable(text),
    canEdit: nullable(flag),
    /** "company_wide" when only the search of the whole company shows it. */
    accessSource: nullable(text),
    metadata: anything,
  },
)

const isTier = oneOf(['text', 'structural'])

const conflictMembers = {
  conflict_id: text,
  tier: isTier,
  base_revision: text,
  current_revision: text,
  merged_content: text,
}
const isDocumentConflict = having(
  { ...conflictMembers, status: text },
  { actor: nullable(having({}, { id: nullable(text), label: nullable(text) })) },
)

const isDocumentUpdate = byMember('status', {
  committed: having({ status: oneOf(['committed']), revision: text, content: text }),
  conflict: having({ status: oneOf(['conflict']), ...conflictMembers }),
})
const hasConflicts = having({}, { conflicts: nullable(listOf(anything)) })

export type LoomwellDocument = Checked<typeof isDocument> & {
  /** It was opened on the right to search the whole company. */
  companyWide?: true
}
/** Two changes of one document that the deployment could not join, kept until somebody decides. */
export type DocumentConflict = Checked<typeof isDocumentConflict>
/** What became of a write: stored, perhaps joined with the changes of others, or parked as a conflict. */
export type DocumentUpdate = Checked<typeof isDocumentUpdate>

export interface DocumentClient {
  readDocument(path: string, context?: ReadContext): Promise<LoomwellDocument>
  readDocumentById(documentId: string, context?: ReadContext): Promise<LoomwellDocument>
  /** The revision is the one that the content was written on. */
  updateDocument(path: string, content: string, revision: string): Promise<DocumentUpdate>
  resolveConflict(
    path: string,
    conflictId: string,
    content: string,
    revision: string,
  ): Promise<DocumentUpdate>
  /** Whether changes of a page are stored by themselves. */
  setLiveSync(path: string, enabled: boolean): Promise<void>
  /** The open ones, the oldest first. */
  listConflicts(path: string): Promise<DocumentConflict[]>
}

export function createDocumentClient({
  runCommand,
}: Pick<LoomwellTransport, 'runCommand'>): DocumentClient {
  async function read(command: CommandName, args: object, context?: ReadContext) {
    const answer = await runCommand(command, { ...args, ...readContextArgs(context) })
    const document = admit(answer, isDocument)
    return context?.companyWide ? { ...document, companyWide: true as const } : document
  }
  return {
    readDocument: (path, context) => read('loomwell_read_document_by_path', { path }, context),
    readDocumentById: (documentId, context) =>
      read('loomwell_read_document_by_id', { documentId }, context),
    updateDocument: async (path, content, revision) =>
      admit(
        await runCommand('loomwell_knowledge_document_update_content', {
          path,
          content,
          revision,
          origin: CLIENT_ID,
        }),
        isDocumentUpdate,
      ),
    resolveConflict: async (path, conflictId, content, revision) =>
      admit(
        await runCommand('loomwell_knowledge_document_conflict_resolve', {
          path,
          conflictId,
          content,
          revision,
        }),
        isDocumentUpdate,
      ),
    async setLiveSync(path, enabled) {
      await runCommand('loomwell_knowledge_document_toggle_live_sync', { path, enabled })
    },
    async listConflicts(path) {
      const answer = await runCommand('loomwell_knowledge_document_conflicts_list', { path })
      const { conflicts } = admit(answer, hasConflicts)
      return (conflicts ?? []).filter(isDocumentConflict).filter(({ status }) => status === 'open')
    },
  }
}
