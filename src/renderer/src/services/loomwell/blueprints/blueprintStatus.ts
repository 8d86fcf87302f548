import { withTimeLimit } from '@shared/async/timeLimit'
import { anything, type Checked, flag, having, nullable, oneOf, text } from '@shared/json/checks'
import { textOf } from '@shared/json/records'
import type { Clock } from '@shared/time/clock'
import { admit } from '../invalidAnswer'
import type { LoomwellTransport } from '../transport'

/** After that a deployment counts as not answering. */
export const READ_LIMIT_MS = 15_000

/** Deployments of version 2 install folders of skills, those of version 1 also documents. */
export type PackageVersion = 1 | 2

const connection = { installed: flag, enabled: flag, configured: flag }
const isAdminStatus = having(connection, {
  repository_url: anything,
  allow_local_repository: anything,
})

/** What administrators know of the repository that a deployment takes its blueprints from. */
export interface BlueprintAdminStatus {
  installed: boolean
  enabled: boolean
  /** The repository has been given a key. */
  configured: boolean
  repositoryUrl?: string
  /** Whether another repository than the usual one may be named. */
  allowLocalRepository?: boolean
}

export function parseAdminStatus(answer: unknown): BlueprintAdminStatus {
  const status = admit(answer, isAdminStatus, 'Malformed Blueprints capability response.')
  const { installed, enabled, configured, allow_local_repository: allowLocal } = status
  return {
    installed,
    enabled,
    configured,
    repositoryUrl: textOf(status.repository_url),
    allowLocalRepository: flag(allowLocal) ? allowLocal : undefined,
  }
}

const isState = oneOf([
  'not_installed',
  'disabled',
  'key_required',
  'authorization_required',
  'unreachable',
  'browse_only',
  'available',
])
export type BlueprintState = Checked<typeof isState>

const isStatus = having(
  { ...connection, reachable: flag, loomwell_scaffold_v1: flag, state: isState },
  {
    repository_protocol_version: nullable(oneOf([1])),
    review_content_v1: flag,
    skill_package_v2: flag,
    error: nullable(having({ code: text, message: text })),
  },
)

export interface BlueprintStatus {
  state: BlueprintState
  /** Installed, switched on and with a key: only then is there a library to open. */
  isConnected: boolean
  version: PackageVersion
  /** Whether people can see each file before it is installed. Without that nothing is. */
  showsFiles: boolean
}

export function parseStatus(answer: unknown): BlueprintStatus {
  const status = admit(answer, isStatus, 'Malformed Blueprints capability status.')
  const isSecondVersion = status.skill_package_v2 === true
  return {
    state: status.state,
    isConnected: status.installed && status.enabled && status.configured,
    version: isSecondVersion ? 2 : 1,
    showsFiles: isSecondVersion || status.review_content_v1 === true,
  }
}

export const readBlueprintStatus = async (
  { fetchLoomwellJson }: Pick<LoomwellTransport, 'fetchLoomwellJson'>,
  clock: Clock,
  signal: AbortSignal,
): Promise<BlueprintStatus> => {
  const read = (limited: AbortSignal) =>
    fetchLoomwellJson('/blueprints/status', { signal: limited })
  return parseStatus(await withTimeLimit(clock, READ_LIMIT_MS, read, signal))
}

export const BLUEPRINTS_CHANGED = 'loomwell:blueprints-capability-changed'

/** Has this window look again whether there is a library. */
export const announceBlueprintsChange = (): void =>
  void window.dispatchEvent(new Event(BLUEPRINTS_CHANGED))
