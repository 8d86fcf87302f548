/*
 * Works out what installing a blueprint package into a Space would do, and then does it. Planning
 * checks the package and the user's role, maps package files to target paths and looks each path
 * up in the knowledge store, without writing there. Carrying out maps the files again, so it needs
 * the same package, selection and version as the plan, and creates the entries that the plan
 * lists. It does not read whether the plan is installable; its caller has to decide on that first.
 */
import { ApiError, conflict } from '../http/errors.ts'
import { stableId } from '../ids.ts'
import { sha256 } from '../sha256.ts'
import type { BlueprintPackage, PackageFile, PackageVersion } from './blueprints.ts'
import { spaceRole } from './knowledge/access.ts'
import { joinPath, parentOf, PERSONAL, rootOf } from './knowledge/nodes.ts'
import type { KnowledgeStore } from './knowledge/store.ts'
import type { Person } from './people.ts'

/** What somebody wants to install, and where. */
export interface BlueprintSelection {
  operation_id: string
  blueprint_generation: string
  package_sha256: string
  target_space: string
  classification: 'internal' | null
  document_folder_name?: string | null
  skills?: { package_path: string; destination_name: string }[]
}

interface Entry {
  /**
   * Position in the full list of paths, counted before existing ones drop out: if the second of
   * three exists, the others keep 0 and 2.
   */
  ordinal: number
  node_id: string
  virtual_path: string
}

interface Skipped {
  path: string
  reason: 'existing_file' | 'existing_folder'
  kind: 'folder' | 'document' | 'file_pointer'
  node_id: string
}

/**
 * A plan is installable exactly when it has no conflicts. Skipped paths do not stand in its way.
 */
export interface InstallationPlan {
  installable: boolean
  manifest_hash: string
  target: { canonical_virtual_prefix: string; storage_prefix: string; loomwell_project_id: string }
  required_anchors: string[]
  created: { folders: Entry[]; documents: Entry[]; file_pointers: Entry[] }
  image_links: { path: string; image: string }[]
  substitutions: { path: string; count: number }[]
  conflicts: string[]
  warnings: string[]
  skipped: Skipped[]
  installed_skills: {
    package_path: string
    name: string
    path: string
    instruction_node_id: string
  }[]
}

/**
 * With the g flag, match returns every occurrence, so its length is the count, and replace changes
 * them all.
 */
const DOCUMENTS = /\{\{documents\}\}/g

/** The folder of each part of a package: those of its skills, and of version 1 that of its documents. */
function foldersOf(pack: BlueprintPackage, selection: BlueprintSelection, version: PackageVersion) {
  const skills = joinPath(selection.target_space, 'Skills')
  // Version 2 takes every skill of the package under its own name. Version 1 takes only the
  // selected ones, under the names the caller gave, and none if the selection has no skills.
  const chosen =
    version === 2
      ? pack.skills.map(({ name, package_path }) => ({ package_path, destination_name: name }))
      : (selection.skills ?? [])
  const folders = new Map(
    chosen.map((skill) => [skill.package_path, joinPath(skills, skill.destination_name)]),
  )
  const { document_folder_name: documents } = selection
  // Without a folder name, the files below "documents" belong to no folder here and are not
  // installed.
  if (documents) folders.set('documents', joinPath(selection.target_space, documents))
  return folders
}

interface Place {
  file: PackageFile
  path: string
}

function placesOf(pack: BlueprintPackage, folders: ReadonlyMap<string, string>): Place[] {
  return pack.files.flatMap((file) => {
    // The slash keeps "skills/memo" from claiming files of "skills/memos". If "skills/memo" goes
    // to "Team/Skills/Notes", then "skills/memo/SKILL.md" keeps "/SKILL.md" and lands at
    // "Team/Skills/Notes/SKILL.md". A file outside the given folders is dropped.
    const part = [...folders].find(([root]) => file.path.startsWith(`${root}/`))
    return part ? { file, path: part[1] + file.path.slice(part[0].length) } : []
  })
}

/** Every folder on the way to the files, the outer ones first. */
function pathsAbove(paths: readonly string[]): string[] {
  // A set, since files in one folder share all their outer folders.
  const above = new Set<string>()
  for (const path of paths) {
    for (let folder = parentOf(path); folder; folder = parentOf(folder)) above.add(folder)
  }
  // An outer path is the beginning of its inner ones and so sorts before them. The plan keeps this
  // order, and parents are created before their children.
  return [...above].sort()
}

const isText = ({ file }: Place) => file.kind === 'text'

/** Says what an installation would create, and what it would leave as it is. */
export function planInstallation(
  pack: BlueprintPackage,
  selection: BlueprintSelection,
  version: PackageVersion,
  user: Person,
  knowledge: KnowledgeStore,
): InstallationPlan {
  const { blueprint_generation, operation_id, package_sha256, target_space } = selection
  // Publishing raises the edition, which is part of the generation: a selection made for "memo-3"
  // is refused once the package is "memo-4".
  if (
    blueprint_generation !== pack.blueprint_generation ||
    package_sha256 !== pack.package_sha256
  ) {
    throw conflict('The Blueprint has changed', { code: 'blueprint_preflight_stale' })
  }
  const space = knowledge.spaces.find(({ code }) => code === target_space)
  // The personal area needs no entry among the spaces, and its user counts as admin. For an
  // unknown Space the role stays undefined, which is refused just like a reader.
  const role = target_space === PERSONAL ? 'admin' : space && spaceRole(space, user.id)
  if (!role || role === 'reader') {
    throw new ApiError(403, 'You cannot write to this Space', { code: 'space_not_writable' })
  }

  const folders = foldersOf(pack, selection, version)
  const places = placesOf(pack, folders)
  // Built from operation and path alone, so the plan can name a node before it exists, and the
  // same id is later given to the store.
  const idOf = (path: string) => stableId(`installation ${operation_id} ${path}`)
  const skipped: Skipped[] = []
  const conflicts: string[] = []
  // Returns entries for the free paths only. Taken paths go into the conflicts or skipped lists as
  // a side effect.
  const missing = (kind: Skipped['kind'], paths: readonly string[]): Entry[] =>
    paths.flatMap((path, ordinal) => {
      const there = knowledge.find(path, user)
      if (!there) return { ordinal, node_id: idOf(path), virtual_path: path }
      const isFolder = kind === 'folder'
      // A folder where a file should go, or the reverse, is a conflict in both versions.
      if ((there.kind === 'folder') !== isFolder) {
        conflicts.push(`${path} is ${isFolder ? 'no folder' : 'a folder'}.`)
      } else if (version === 1 && !isFolder) {
        // In version 1 an existing file stops the installation; in version 2 it is skipped and
        // keeps its contents.
        conflicts.push(`${path} exists already.`)
      } else if (path !== target_space) {
        // The Space's own root is not reported, as it is merely the target and not a part of the
        // package.
        const reason = isFolder ? 'existing_folder' : 'existing_file'
        skipped.push({ path, reason, kind, node_id: there.id })
      }
      return []
    })
  const pathOf = ({ path }: Place) => path
  // Building this object also fills the conflicts and skipped lists, so it has to come before the
  // hash and the result that read them.
  const created = {
    folders: missing('folder', pathsAbove(places.map(pathOf))),
    documents: missing('document', places.filter(isText).map(pathOf)),
    file_pointers: missing('file_pointer', places.filter((place) => !isText(place)).map(pathOf)),
  }
  const installed_skills = pack.skills.flatMap(({ name, package_path }) => {
    const path = folders.get(package_path)
    const instructions = `${path}/SKILL.md`
    const there = knowledge.find(instructions, user)
    // A skill that was not selected has no folder and drops out. An instruction file that exists
    // already keeps its own id; otherwise this is the id its entry under created has.
    return path
      ? { package_path, name, path, instruction_node_id: there?.id ?? idOf(instructions) }
      : []
  })
  const texts = places
    .filter(isText)
    .map(({ file, path }) => ({ path, text: Buffer.from(file.bytes).toString() }))
  // The manifest hash covers the created and skipped entries, so it differs if somebody puts a
  // file at one of the free paths between two plans.
  return {
    installable: conflicts.length === 0,
    manifest_hash: sha256(JSON.stringify([selection, pack.package_sha256, created, skipped])),
    target: {
      canonical_virtual_prefix: target_space,
      storage_prefix: target_space === PERSONAL ? user.id : target_space,
      loomwell_project_id: space?.id ?? user.id,
    },
    required_anchors: [target_space],
    created,
    image_links: texts.flatMap(({ path, text }) =>
      Array.from(text.matchAll(/\]\(([^)]+\.png)\)/g), ([, image = '']) => ({ path, image })),
    ),
    substitutions: texts.flatMap(({ path, text }) => {
      // match gives null when the text has no placeholder; such a file is left out of the list.
      const count = text.match(DOCUMENTS)?.length ?? 0
      return count > 0 ? { path, count } : []
    }),
    conflicts,
    warnings: [],
    skipped,
    installed_skills,
  }
}

export interface Installation {
  operation_id: string
  status: string
  created: { kind: string; node_id: string; path: string }[]
  open_path: string | null
  skipped: Skipped[]
  installed_skills: InstallationPlan['installed_skills']
}

/** Creates what the plan names, and nothing else. */
export function carryOut(
  plan: InstallationPlan,
  pack: BlueprintPackage,
  selection: BlueprintSelection,
  version: PackageVersion,
  user: Person,
  knowledge: KnowledgeStore,
): Installation {
  const { classification, document_folder_name, operation_id, target_space } = selection
  const places = placesOf(pack, foldersOf(pack, selection, version))
  // This path replaces the placeholder in documents. Without a folder name the join gets an empty
  // part, and a slash left at the end is cut off.
  const documents = joinPath(target_space, document_folder_name ?? '').replace(/\/$/, '')
  const { created } = plan
  // Creation follows this order, so all folders exist before the files that go into them.
  const entries = [
    ...created.folders.map((entry) => ({ ...entry, kind: 'folder' as const })),
    ...created.documents.map((entry) => ({ ...entry, kind: 'document' as const })),
    ...created.file_pointers.map((entry) => ({ ...entry, kind: 'file' as const })),
  ]
  for (const { kind, node_id: id, virtual_path: path } of entries) {
    // Found by target path. A folder entry matches no package file and is created without
    // contents.
    const file = places.find((place) => place.path === path)?.file
    knowledge.create(
      {
        id,
        kind,
        path,
        classification,
        ...(kind === 'document' && file
          ? { content: Buffer.from(file.bytes).toString().replace(DOCUMENTS, documents) }
          : {}),
        ...(kind === 'file' && file ? { bytes: file.bytes, content_type: file.content_type } : {}),
      },
      user,
    )
  }
  const { installed_skills, skipped } = plan
  // Opens the first skill's folder, or else the documents folder. If the documents path is its own
  // root, there is no particular folder to open and the path is null.
  return {
    operation_id,
    status: 'completed',
    created: entries.map(({ kind, node_id, virtual_path: path }) => ({ kind, node_id, path })),
    open_path: installed_skills[0]?.path ?? (rootOf(documents) === documents ? null : documents),
    skipped,
    installed_skills,
  }
}
