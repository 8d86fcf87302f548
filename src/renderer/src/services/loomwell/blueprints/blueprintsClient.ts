import { withTimeLimit } from '@shared/async/timeLimit'
import { encodeSegment, formQuery } from '@shared/loomwellProtocol'
import type { Clock } from '@shared/time/clock'
import { createSpacesClient } from '../knowledge/spaces'
import type { LoomwellTransport } from '../transport'
import { type BlueprintDetail, parseDetail, parsePage } from './blueprintRecords'
import {
  type BlueprintAdminStatus,
  type PackageVersion,
  parseAdminStatus,
  READ_LIMIT_MS,
} from './blueprintStatus'
import {
  type BlueprintSelection,
  parseInstallation,
  parsePlan,
  parseSetup,
} from './installationRecords'
import { parseReviewContent } from './reviewContent'

const PAGE_SIZE = 50

type Fetch = Pick<LoomwellTransport, 'fetchLoomwellJson'>

/** Where a blueprint can be installed: the person's own files or a Space that they may write to. */
export interface InstallLocation {
  /** "~" or the code of a Space. */
  target_space: string
  name: string
  isForEverybody: boolean
}

export async function readInstallLocations(
  transport: LoomwellTransport,
): Promise<InstallLocation[]> {
  const spaces = await createSpacesClient(transport).getKnowledgeFolders()
  return [
    { target_space: '~', name: 'Private', isForEverybody: false },
    ...spaces
      .filter(({ role, status }) => role !== 'reader' && status !== 'trashed')
      .map(({ audience, code, name }) => ({
        target_space: code,
        name,
        isForEverybody: audience === 'deployment',
      })),
  ]
}

interface PageRequest {
  /** The slug of a category; without it all blueprints are listed. */
  category?: string
  query?: string
  /** From the page before. */
  cursor?: string | null
}

export type BlueprintRepository = ReturnType<typeof createBlueprintRepository>

/** The blueprints that a deployment reaches. What it offers and takes depends on the version in its status. */
export function createBlueprintRepository(
  { fetchLoomwellJson }: Fetch,
  clock: Clock,
  version: PackageVersion,
) {
  const root = version === 2 ? '/blueprints/v2' : '/blueprints'
  const protocol_version = version === 2 ? 2 : undefined
  const pathOf = (slug: string, action = '') => `${root}/${encodeSegment(slug)}${action}`
  const readSoon = (path: string, signal: AbortSignal) =>
    withTimeLimit(
      clock,
      READ_LIMIT_MS,
      (limited) => fetchLoomwellJson(path, { signal: limited }),
      signal,
    )
  const post = (path: string, jsonBody: object, signal: AbortSignal) =>
    fetchLoomwellJson(path, { method: 'POST', jsonBody, signal })

  return {
    version,
    async list({ category, query, cursor }: PageRequest, signal: AbortSignal) {
      const filters = { category, q: query || undefined, cursor, limit: PAGE_SIZE }
      const path = root + formQuery({ ...filters, protocol_version })
      return parsePage(await readSoon(path, signal), version)
    },
    async detail(slug: string, signal: AbortSignal): Promise<BlueprintDetail> {
      const path = pathOf(slug) + formQuery({ protocol_version })
      return parseDetail(await readSoon(path, signal), version)
    },
    /** The contents of each file that `detail` names, checked against it. */
    async reviewContent(detail: BlueprintDetail, signal: AbortSignal) {
      const { blueprint_generation: generation, package_sha256, slug } = detail
      const query = formQuery({ generation, package_sha256, protocol_version })
      const path = pathOf(slug, '/review-content') + query
      return parseReviewContent(await fetchLoomwellJson(path, { signal }), detail)
    },
    /** What an installation would do. Nothing is written yet. */
    preflight: async (slug: string, selection: BlueprintSelection, signal: AbortSignal) =>
      parsePlan(await post(pathOf(slug, '/preflight'), selection, signal), version),
    /** Carries out the plan with this hash, or none. */
    install: async (
      slug: string,
      selection: BlueprintSelection,
      manifest_hash: string,
      signal: AbortSignal,
    ) =>
      parseInstallation(
        await post(pathOf(slug, '/install'), { ...selection, manifest_hash }, signal),
        version,
      ),
    /** Starts a chat in which an agent sets up what was installed. Only for version 2. */
    async setUp(slug: string, operation_id: string, idempotency_key: string, signal: AbortSignal) {
      const body = { operation_id, idempotency_key }
      return parseSetup(await post(pathOf(slug, '/setup'), body, signal))
    },
  }
}

export type BlueprintsAdmin = ReturnType<typeof createBlueprintsAdmin>

/**
 * Connects a deployment to its repository of blueprints. Call `announceBlueprintsChange` after each change, so that
 * the library comes or goes.
 */
export function createBlueprintsAdmin({ fetchLoomwellJson }: Fetch) {
  const path = '/admin/apps/blueprints'
  const keyOf = (api_key: string, repositoryUrl?: string) => ({
    api_key,
    repository_url: repositoryUrl || undefined,
  })
  const ask = async (...request: Parameters<typeof fetchLoomwellJson>) =>
    parseAdminStatus(await fetchLoomwellJson(...request))

  return {
    /** Deployments without blueprints answer "not found". */
    status: (signal?: AbortSignal): Promise<BlueprintAdminStatus> => ask(path, { signal }),
    install: (apiKey: string, repositoryUrl?: string, signal?: AbortSignal) =>
      ask(path, { method: 'POST', jsonBody: keyOf(apiKey, repositoryUrl), signal }),
    replaceKey: (apiKey: string, repositoryUrl?: string, signal?: AbortSignal) =>
      ask(`${path}/key`, { method: 'PUT', jsonBody: keyOf(apiKey, repositoryUrl), signal }),
    setEnabled: (enabled: boolean, signal?: AbortSignal) =>
      ask(path, { method: 'PATCH', jsonBody: { enabled }, signal }),
    async remove(signal?: AbortSignal): Promise<void> {
      await fetchLoomwellJson(path, { method: 'DELETE', signal })
    },
  }
}
