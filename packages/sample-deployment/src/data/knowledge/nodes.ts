export type Classification = 'public' | 'internal' | 'confidential'
export type Level = 'read_only' | 'edit' | 'full_control'
export type SpaceRole = 'reader' | 'writer' | 'admin'

export interface Actor {
  id: string
  label: string
}

export interface HistoryEvent {
  ordinal: number
  action: string
  actor: Actor
  created_at: string
  revision_after?: string
  /** The saved version that keeps what this write replaced. */
  snapshot_seq: number | null
  from_path?: string
  to_path?: string
  classification_before?: Classification | null
  classification_after?: Classification | null
  operation_id?: string
  reverts_ordinal?: number
}

interface SavedVersion {
  seq: number
  preserved_revision: string
  contents: string
  source: string
  actor: Actor
  created_at: string
}

interface Conflict {
  conflict_id: string
  status: 'open' | 'resolved'
  /** Whether the marks stand in the text, or at the fields of a live page. */
  tier: 'text' | 'structural'
  base_revision: string
  current_revision: string
  merged_content: string
  actor: Actor
}

export interface Grant {
  id: string
  subjectType: 'user' | 'role'
  subjectUserId: string | null
  subjectRole: SpaceRole | null
  level: Level
}

interface AccessRules {
  defaultLevel: 'inherit' | Level
  moveLocked: boolean
  agentReadOnly: boolean
  grants: Grant[]
}

/** A folder, a document or a file, wherever it lies. */
export interface KnowledgeNode {
  id: string
  kind: 'folder' | 'document' | 'file'
  path: string
  /** Whose personal area it lies in; null outside "~". */
  owner: string | null
  content: string
  /** The bytes of a file; documents keep text. */
  bytes: Uint8Array<ArrayBuffer> | null
  content_type: string | null
  revision: string
  classification: Classification | null
  live_sync: boolean
  creator: Actor
  updated_by: Actor
  created_at: string
  updated_at: string
  history: HistoryEvent[]
  versions: SavedVersion[]
  /** What each revision held, so that a write on an old one can be merged. */
  revisions: Record<string, string>
  conflicts: Conflict[]
  rules: AccessRules
}

/** A shared area at the top of the tree. Its code is the first segment of every path inside. */
export interface Space {
  id: string
  name: string
  code: string
  audience: 'members' | 'deployment'
  everyone_role: 'reader' | 'writer'
  members: { user_id: string; role: SpaceRole }[]
  granted_by_roles: { user_id: string; role: SpaceRole }[]
}

export const PERSONAL = '~'
export const TRASH = '.trash'

export const parentOf = (path: string): string => path.slice(0, Math.max(0, path.lastIndexOf('/')))
export const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1)
export const rootOf = (path: string): string => path.split('/', 1)[0] ?? ''
export const joinPath = (parent: string, name: string): string =>
  parent ? `${parent}/${name}` : name
export const isInside = (path: string, folder: string): boolean => path.startsWith(`${folder}/`)
export const isTrashed = (path: string): boolean => path.split('/').includes(TRASH)

/** Where the images of a document lie: beside it, left out of ordinary listings. */
export const companionFolder = (path: string): string =>
  joinPath(parentOf(path), `.${nameOf(path)}.assets`)
export const isCompanion = (path: string): boolean => /(^|\/)\.[^/]+\.assets(\/|$)/.test(path)
