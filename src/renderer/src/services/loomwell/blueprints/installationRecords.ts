import {
  anything,
  type Check,
  type Checked,
  flag,
  having,
  integer,
  listOf,
  nullable,
  number,
  oneOf,
  text,
} from '@shared/json/checks'
import { admit } from '../invalidAnswer'
import { filled, isDigest } from './blueprintRecords'
import { type PackageVersion } from './blueprintStatus'

/** What a person wants to install, and where. The same operation is carried out once, however often it is sent. */
export interface BlueprintSelection {
  operation_id: string
  blueprint_generation: string
  package_sha256: string
  /** "~" or the code of a Space. */
  target_space: string
  classification: 'internal' | null
  /** Only for version 1, as are the names of the skills. */
  document_folder_name?: string | null
  skills?: { package_path: string; destination_name: string }[]
}

const isEntry = having({ ordinal: integer, node_id: text, virtual_path: text })
const isSkipped = having({
  path: text,
  reason: oneOf(['existing_file', 'existing_folder']),
  kind: oneOf(['folder', 'document', 'file_pointer']),
  node_id: text,
})
const isInstalledSkill = having({
  package_path: text,
  name: text,
  path: text,
  instruction_node_id: text,
})
/** What stands there already, and stays as it is. */
export type SkippedPath = Checked<typeof isSkipped>
export type InstalledSkill = Checked<typeof isInstalledSkill>

const isPlan = having({
  installable: flag,
  manifest_hash: isDigest,
  target: having({
    canonical_virtual_prefix: text,
    storage_prefix: text,
    loomwell_project_id: text,
  }),
  /** Folders that are there already. */
  required_anchors: listOf(text),
  created: having({
    folders: listOf(isEntry),
    documents: listOf(isEntry),
    file_pointers: listOf(isEntry),
  }),
  image_links: listOf(anything),
  substitutions: listOf(having({ count: number })),
  conflicts: listOf(text),
  warnings: listOf(text),
})

interface Outcome {
  skipped: SkippedPath[]
  installed_skills: InstalledSkill[]
}

/** What a deployment would create; it installs exactly that, or refuses. */
export type InstallationPlan = Checked<typeof isPlan> & Outcome

const outcome = { skipped: listOf(isSkipped), installed_skills: listOf(isInstalledSkill) }

/** Deployments of version 1 may leave both lists out. */
function admitOutcome<T extends object>(
  answer: unknown,
  check: Check<T>,
  version: PackageVersion,
  refusal: string,
): T & Outcome {
  const record = admit(answer, check, refusal)
  const lists = version === 2 ? record : { skipped: [], installed_skills: [], ...record }
  return { ...record, ...admit(lists, having(outcome), refusal) }
}

export const parsePlan = (answer: unknown, version: PackageVersion): InstallationPlan =>
  admitOutcome(answer, isPlan, version, 'Malformed Blueprint preflight response.')

const isInstalled = having({
  operation_id: text,
  status: text,
  /** It had been carried out before. */
  replayed: flag,
  created: listOf(having({ kind: text, node_id: text, path: text })),
  open_path: nullable(text),
})
export type Installation = Checked<typeof isInstalled> & Outcome

export const parseInstallation = (answer: unknown, version: PackageVersion): Installation =>
  admitOutcome(answer, isInstalled, version, 'Malformed Blueprint install response.')

const isSetup = having({ conversation_id: filled, turn_id: filled, status: filled })

export const parseSetup = (answer: unknown): Checked<typeof isSetup> =>
  admit(answer, isSetup, 'Malformed Blueprint setup response.')
