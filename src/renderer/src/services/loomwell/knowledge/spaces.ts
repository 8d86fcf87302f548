import {
  anything,
  filledText,
  having,
  listOf,
  nullable,
  oneOf,
  text,
  type Checked,
} from '@shared/json/checks'
import { textOf } from '@shared/json/records'
import { admit, InvalidAnswerError } from '../invalidAnswer'
import { askOf, commandsOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'

const isSpaceRole = oneOf(['reader', 'writer', 'admin'])
const isMember = having({ userId: text, role: text }, { email: nullable(text) })
const isFolder = having(
  { id: filledText, name: text, code: text },
  {
    path: anything,
    role: anything,
    accessSource: anything,
    audience: anything,
    everyoneRole: anything,
    members: anything,
    status: anything,
  },
)

export type SpaceRole = Checked<typeof isSpaceRole>
export type SpaceMember = Checked<typeof isMember>
/** Whom a Space is for: those who were added, or everybody on the deployment. */
export type SpaceAudience = 'members' | 'deployment'
export type EveryoneRole = 'reader' | 'writer'

/** A Space: a shared area at the top of the knowledge store. Deployments call it a knowledge folder. */
export interface KnowledgeFolder {
  id: string
  name: string
  /** The first segment of every path inside. */
  code: string
  path: string
  /** The signed-in person's own; "admin" manages the Space. */
  role: SpaceRole
  /** "company_wide" when only the search of the whole company shows it. */
  accessSource?: string
  audience: SpaceAudience
  /** What everybody may do, where the Space is for everybody. */
  everyoneRole?: EveryoneRole
  members: readonly SpaceMember[]
  /** "trashed" while it can still be restored. */
  status?: string
}

/** Null for what is no Space. What a deployment does not say of rights counts as the least. */
export function normalizeKnowledgeFolder(value: unknown): KnowledgeFolder | null {
  if (!isFolder(value)) return null
  const { id, name, code, role, members } = value
  const folder = {
    id,
    name,
    code,
    path: textOf(value.path) ?? code,
    role: isSpaceRole(role) ? role : 'reader',
    accessSource: textOf(value.accessSource),
    members: Array.isArray(members) ? members.filter(isMember) : [],
    status: textOf(value.status),
  }
  return value.audience === 'deployment'
    ? {
        ...folder,
        audience: 'deployment',
        everyoneRole: value.everyoneRole === 'writer' ? 'writer' : 'reader',
      }
    : { ...folder, audience: 'members' }
}

export interface SpacesClient {
  getKnowledgeFolders(companyWide?: boolean): Promise<KnowledgeFolder[]>
  createKnowledgeFolder(
    name: string,
    audience?: SpaceAudience,
    members?: readonly Pick<SpaceMember, 'userId' | 'role'>[],
  ): Promise<KnowledgeFolder>
  renameKnowledgeFolder(folderId: string, name: string): Promise<KnowledgeFolder>
  deleteKnowledgeFolder(folderId: string): Promise<void>
  updateKnowledgeFolderEveryone(folderId: string, role: EveryoneRole): Promise<KnowledgeFolder>
  updateKnowledgeFolderMember(
    folderId: string,
    userId: string,
    role: SpaceRole,
  ): Promise<KnowledgeFolder>
  addKnowledgeFolderMemberByEmail(
    folderId: string,
    email: string,
    role: SpaceRole,
  ): Promise<KnowledgeFolder>
  removeKnowledgeFolderMember(folderId: string, userId: string): Promise<void>
}

const known = new WeakMap<LoomwellTransport, readonly KnowledgeFolder[]>()

/** The person's own Spaces as they were listed last, if anybody has asked for them yet. */
export const knownSpaces = (transport: LoomwellTransport): readonly KnowledgeFolder[] =>
  known.get(transport) ?? []

const hasFolders = having({}, { folders: nullable(listOf(anything)) })

export function createSpacesClient(transport: LoomwellTransport): SpacesClient {
  const ask = commandsOf(transport.runCommand, 'loomwell_knowledge_folder_')

  async function change(...command: Parameters<typeof ask>): Promise<KnowledgeFolder> {
    const folder = normalizeKnowledgeFolder(await ask(...command))
    if (!folder) throw new InvalidAnswerError('The deployment sent no Space.')
    return folder
  }

  return {
    async getKnowledgeFolders(companyWide) {
      const args = { companyWide: companyWide || undefined }
      const { folders } = admit(
        await askOf(transport)('loomwell_knowledge_folders', args),
        hasFolders,
      )
      const spaces = (folders ?? []).flatMap((folder) => normalizeKnowledgeFolder(folder) ?? [])
      if (!companyWide) known.set(transport, spaces)
      return spaces
    },
    createKnowledgeFolder: (name, audience = 'members', members) =>
      change('create', { name, audience, members }),
    renameKnowledgeFolder: (folderId, name) => change('update', { folderId, name }),
    async deleteKnowledgeFolder(folderId) {
      await ask('delete', { folderId })
    },
    updateKnowledgeFolderEveryone: (folderId, role) =>
      change('everyone_update', { folderId, role }),
    updateKnowledgeFolderMember: (folderId, userId, role) =>
      change('member_update', { folderId, userId, role }),
    addKnowledgeFolderMemberByEmail: (folderId, email, role) =>
      change('member_add_by_email', { folderId, email, role }),
    async removeKnowledgeFolderMember(folderId, userId) {
      await ask('member_delete', { folderId, userId })
    },
  }
}
