import { flag, having, listOf, nullable, text, type Checked } from '@shared/json/checks'
import { admit, withReadableRows } from '../invalidAnswer'
import { commandsOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'

/** What people can give. */
export type AccessLevel = 'read_only' | 'edit' | 'full_control'

const isGrant = having(
  { id: text, /** "user" or "role". */ subjectType: text, level: text },
  { subjectUserId: nullable(text), subjectRole: nullable(text), actorLabel: nullable(text) },
)

const isDocumentPermissions = having(
  {
    canManage: flag,
    /** "inherit" for what the Space says. */
    defaultLevel: text,
    moveLocked: flag,
    grants: listOf(isGrant),
  },
  {
    /** "other" has no levels: only the two switches count. */
    kind: nullable(text),
    agentReadOnly: nullable(flag),
    creatorUserId: nullable(text),
    creatorLabel: nullable(text),
    /** The signed-in person's own. */
    effectiveLevel: nullable(text),
  },
)

export type DocumentGrant = Checked<typeof isGrant>
/** The rules that a document or file adds to the access its Space gives. */
export type DocumentPermissions = Checked<typeof isDocumentPermissions>

export interface DocumentLock {
  defaultLevel: DocumentPermissions['defaultLevel']
  moveLocked: boolean
  agentReadOnly: boolean
}

interface NewDocumentGrant {
  subjectType: 'user' | 'role'
  subjectUserId?: string
  subjectRole?: string
  level: AccessLevel
}

/** Changes answer nothing: whoever shows the rules reads them again, which may fail by itself. */
export interface DocumentAccessClient {
  getDocumentPermissions(path: string): Promise<DocumentPermissions>
  updateDocumentLock(path: string, lock: DocumentLock): Promise<void>
  addDocumentGrant(path: string, grant: NewDocumentGrant): Promise<void>
  changeDocumentGrant(path: string, grantId: string, level: AccessLevel): Promise<void>
  removeDocumentGrant(path: string, grantId: string): Promise<void>
}

export function createDocumentAccessClient({
  runCommand,
}: Pick<LoomwellTransport, 'runCommand'>): DocumentAccessClient {
  const ask = commandsOf(runCommand, 'loomwell_knowledge_document_')
  const change = async (...command: Parameters<typeof ask>) => void (await ask(...command))

  return {
    getDocumentPermissions: async (path) =>
      admit(
        withReadableRows(await ask('permissions_get', { path }), { grants: isGrant }),
        isDocumentPermissions,
      ),
    updateDocumentLock: (path, lock) => change('lock_update', { path, ...lock }),
    addDocumentGrant: (path, grant) => change('grant_add', { path, ...grant }),
    changeDocumentGrant: (path, grantId, level) => change('grant_update', { path, grantId, level }),
    removeDocumentGrant: (path, grantId) => change('grant_delete', { path, grantId }),
  }
}
