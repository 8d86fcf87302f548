/*
 * Serves the catalogue of blueprints and installs from it, in two protocol versions that share one
 * set of route definitions. A client lists, opens a blueprint, reads its files, asks for a plan
 * and then installs with the hash of that plan; version 2 can go on to a set-up conversation. Both
 * versions write finished installations to the same map, so repeating an operation returns its
 * first result instead of installing twice. The map lives as long as the routes and is not stored
 * elsewhere here.
 */
import { z } from 'zod'
import {
  type BlueprintSelection,
  carryOut,
  type Installation,
  planInstallation,
} from '../../data/blueprintInstallations.ts'
import {
  type Blueprint,
  type BlueprintPackage,
  countsOf,
  type PackageFile,
  packageOf,
  type PackageVersion,
} from '../../data/blueprints.ts'
import type { Person } from '../../data/people.ts'
import { ApiError, conflict, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { positiveNumber } from '../../http/schemas.ts'
import { setUpBlueprint } from '../../stories/chat/setUpBlueprint.ts'
import type { World } from '../../world.ts'

/**
 * Lower-case only: a digest in capitals is refused.
 */
const sha256 = z.string().regex(/^[0-9a-f]{64}$/)
const choice = {
  operation_id: z.uuid(),
  blueprint_generation: z.string(),
  package_sha256: sha256,
  target_space: z.string().min(1),
  classification: z.literal('internal').nullable(),
}
/**
 * Allows no slash anywhere and no white space at either end. 'Team notes' and a single 'a' pass;
 * 'a/b', ' notes' and an empty name do not.
 */
const folderName = z.string().regex(/^[^/\s]([^/]*[^/\s])?$/, 'Name a folder')
/**
 * Only version 1 lets the person name the destinations; the strict body of version 2 refuses these
 * fields.
 */
const choiceWithNames = {
  ...choice,
  document_folder_name: folderName.nullable(),
  skills: z.array(z.strictObject({ package_path: z.string(), destination_name: folderName })),
}
/**
 * Ties an installation to the plan the person saw in the preflight.
 */
const plan = { manifest_hash: sha256 }

/** Browsing and installing, as deployments of either version offer it. */
export function blueprintPackageRoutes(routes: Routes, world: World) {
  const { settings } = world
  const withSkills = routes.onlyWhile(() => settings.blueprints === 'skills')
  const installed: Installed = new Map()
  const body = z.strictObject(choice)
  // The address '/blueprints/v2' also fits the older '/blueprints/:slug' with 'v2' as the slug.
  // Keep this call ahead of the older one, in case the router takes the first match.
  defineRoutes(withSkills, world, installed, {
    version: 2,
    root: '/blueprints/v2',
    query: { protocol_version: z.literal('2') },
    selection: body,
    planned: body.extend(plan),
  })
  const older = z.strictObject(choiceWithNames)
  defineRoutes(
    routes.onlyWhile(() => settings.blueprints !== 'absent'),
    world,
    installed,
    {
      version: 1,
      root: '/blueprints',
      query: {},
      selection: older,
      planned: older.extend(plan),
    },
  )
}

/** What was installed, by its person and the id of the operation. */
type Installed = Map<string, Installation>
/**
 * The person is part of the key, so an operation id sent by someone else does not bring up this
 * person's result.
 */
const keyOf = (operationId: string, user: Person) => `${user.id} ${operationId}`

/**
 * What sets the two versions apart. The planned body must be the selection plus the manifest hash,
 * because installing strips the hash and plans with the rest.
 */
interface Manner {
  version: PackageVersion
  root: string
  query: { protocol_version?: z.ZodLiteral<'2'> }
  selection: z.ZodType<BlueprintSelection>
  planned: z.ZodType<BlueprintSelection & { manifest_hash: string }>
}

function defineRoutes(
  { signedIn }: Routes,
  world: World,
  installed: Installed,
  { planned, query, root, selection, version }: Manner,
) {
  const { data, idempotent, turns } = world
  const { blueprints, chats, knowledge } = data

  // Stands in for contacting the repository. A missing or disabled app gives 404, a refused key
  // 403 and a silent repository 502, in this order, so a bad key is reported even when nothing
  // answers.
  function requireRepository() {
    const { app, isReachable } = blueprints
    if (!app.installed || !app.enabled) throw notFound('Blueprints are not available')
    if (app.key === null || app.key.includes('wrong')) {
      throw new ApiError(403, 'The key was refused', { code: 'repository_auth_invalid' })
    }
    if (!isReachable) throw new ApiError(502, 'The repository does not answer')
  }
  // The repository is checked before the slug, so an outage is not mistaken for an unknown
  // blueprint. The package is the one for the version of these routes.
  function open(slug: string) {
    requireRepository()
    const blueprint = blueprints.find(slug)
    return { blueprint, pack: packageOf(blueprint, version) }
  }

  // Because the object is strict, version 2 requires protocol_version=2 and version 1 refuses the
  // parameter.
  const listing = z.strictObject({
    category: z.string().min(1).optional(),
    q: z.string().min(1).optional(),
    cursor: z.string().min(1).optional(),
    limit: positiveNumber.optional(),
    ...query,
  })
  signedIn.get(root, { query: listing }, ({ query: { category, cursor, limit = 50, q = '' } }) => {
    requireRepository()
    // All words have to occur, in any order, in title or description. Dropping empty pieces turns
    // ' Team  plan ' into 'team' and 'plan', and an empty search into no words, which lets
    // everything through.
    const words = q.toLowerCase().split(/\s+/).filter(Boolean)
    const found = blueprints.blueprints.filter((each) => {
      const text = `${each.title} ${each.description}`.toLowerCase()
      return (
        (!category || each.category.slug === category) && words.every((word) => text.includes(word))
      )
    })
    // The cursor is the offset of the next page written as text. With 45 matches and a page size
    // of 20, the default limit of 50 is cut to 20: the pages start at 0, 20 and 40, and the last
    // has no next cursor because 60 is past the end.
    const start = Number(cursor ?? 0)
    const end = start + Math.min(limit, blueprints.pageSize)
    // Taken from the whole catalogue, not from the matches, so a filter does not hide the other
    // categories. The map keeps one entry per slug.
    const categories = new Map(
      blueprints.blueprints.map((each) => [each.category.slug, each.category]),
    )
    return {
      protocol_version: version,
      capabilities: [`catalogue_v${version}`, `canonical_package_v${version}`],
      categories: [...categories.values()],
      items: found.slice(start, end).map((each) => summaryOf(each, packageOf(each, version))),
      next_cursor: end < found.length ? String(end) : null,
    }
  })

  signedIn.get(`${root}/:slug`, { query: z.strictObject(query) }, ({ param }) => {
    const { blueprint, pack } = open(param('slug'))
    return {
      ...summaryOf(blueprint, pack),
      package_size_bytes: pack.files.reduce((sum, { size_bytes }) => sum + size_bytes, 0),
      skills: pack.skills,
      files: pack.files.map(fileRecord),
      readme_preview: { path: 'README.md', markdown: blueprint.readme, truncated: false },
    }
  })

  // The client names the generation and digest it saw in the listing or the detail answer.
  const reviewed = z.strictObject({ generation: z.string(), package_sha256: sha256, ...query })
  signedIn.get(`${root}/:slug/review-content`, { query: reviewed }, ({ param, query: seen }) => {
    const { blueprint_generation, files, package_sha256 } = open(param('slug')).pack
    // Both must still be current; otherwise the person would review files other than those that
    // were announced.
    if (seen.generation !== blueprint_generation || seen.package_sha256 !== package_sha256) {
      throw conflict('The Blueprint has changed', { code: 'generation_changed' })
    }
    const contents = files.map((file) => {
      const bytes = Buffer.from(file.bytes)
      // Flips the lowest bit of the first byte, for example 0x23 to 0x22, while the package digest
      // stays as it was, so a client that verifies contents can notice. An empty file stays empty,
      // since writing past the end of a Buffer has no effect.
      if (file.path === blueprints.damaged) bytes[0] = (bytes[0] ?? 0) ^ 1
      return { ...fileRecord(file), content_base64: bytes.toString('base64') }
    })
    return { blueprint_generation, package_sha256, files: contents }
  })

  // Only plans: nothing is entered in the map, so the same operation id can be planned again and
  // then installed.
  signedIn.post(`${root}/:slug/preflight`, { body: selection }, ({ body, param, user }) =>
    planInstallation(open(param('slug')).pack, body, version, user, knowledge),
  )
  signedIn.post(`${root}/:slug/install`, { body: planned }, ({ body, param, user }) => {
    const { manifest_hash, ...chosen } = body
    // Looked up before the repository is opened, so a repeated request gets its result even if the
    // app has since been removed. It also comes before planning, where the files of the first run
    // could stand in the way.
    const earlier = installed.get(keyOf(chosen.operation_id, user))
    if (earlier) return { ...earlier, replayed: true }
    const { pack } = open(param('slug'))
    // Plans afresh against the knowledge as it is now. A hash that differs from the preflight's
    // means the outcome would no longer be what the person agreed to.
    const now = planInstallation(pack, chosen, version, user, knowledge)
    if (!now.installable || now.manifest_hash !== manifest_hash) {
      throw conflict('Something else stands there now', { code: 'blueprint_path_conflict' })
    }
    const result = carryOut(now, pack, chosen, version, user, knowledge)
    // Recorded only after the work is done, so an installation that throws can be tried again
    // under the same id.
    installed.set(keyOf(chosen.operation_id, user), result)
    return { ...result, replayed: false }
  })

  // Version 1 ends here and has no set-up route.
  if (version === 1) return
  const setup = z.strictObject({ operation_id: z.uuid(), idempotency_key: z.uuid() })
  signedIn.post(`${root}/:slug/setup`, { body: setup }, ({ body, param, user }) => {
    // An operation installed through version 1 is found as well, since the map is shared; one by
    // another person is not.
    const result = installed.get(keyOf(body.operation_id, user))
    if (!result) throw notFound('Nothing was installed by this operation')
    const { title } = blueprints.find(param('slug'))
    // Conversation, message and turn are all started inside the guarded call, so that a retry with
    // the same key does not open a second chat. The scope names the person, which keeps equal keys
    // of different people apart.
    return idempotent.once(`setup by ${user.id}`, body.idempotency_key, body, () => {
      const conversation = chats.start({ title: `Set up ${title}` }, user)
      const content = `Help me get started with the Blueprint “${title}”.`
      const message = chats.say(conversation, { role: 'user', content })
      const { id } = turns.begin(conversation, user, message, setUpBlueprint(result))
      return { conversation_id: conversation.id, turn_id: id, status: 'accepted' }
    })
  })
}

/**
 * Leaves out the contents, so listings carry only the description of a file.
 */
const fileRecord = ({ bytes: _bytes, ...file }: PackageFile) => file

/**
 * The generation and digest given here are the values a client has to send back when it reviews or
 * installs.
 */
const summaryOf = ({ category, description, slug, title }: Blueprint, pack: BlueprintPackage) => ({
  slug,
  title,
  description,
  category,
  blueprint_generation: pack.blueprint_generation,
  package_sha256: pack.package_sha256,
  counts: countsOf(pack),
})
