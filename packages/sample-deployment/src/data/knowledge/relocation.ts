/*
 * Moves, copies, trashes, restores and purges knowledge nodes together with what belongs to them:
 * the content of a folder and the images of a document. Tree position is held only in each node's
 * `path`, so a move rewrites the paths of the whole group, and moving, trashing and restoring
 * share `relocate` for that. Rights, destination and name conflicts are checked before it is
 * called, since it checks nothing itself. Trashing is a move into the ".trash" folder of the same
 * root plus an entry that remembers the old place.
 */
import { DAY, isoTime, type DeploymentClock } from '../../clock.ts'
import { conflict, forbidden } from '../../http/errors.ts'
import { newId } from '../../ids.ts'
import type { Person } from '../people.ts'
import { atLeast } from './access.ts'
import {
  companionFolder,
  isInside,
  isTrashed,
  joinPath,
  nameOf,
  parentOf,
  rootOf,
  TRASH,
  type KnowledgeNode,
} from './nodes.ts'
import { actorOf, type KnowledgeStore, type TrashEntry } from './store.ts'

const TRASH_KEPT = 30 * DAY

/** Everything that goes along when a node does: what lies in a folder, the images of a document. */
const companyOf = (store: KnowledgeStore, node: KnowledgeNode) =>
  store.nodes.filter(
    (other) =>
      other.owner === node.owner &&
      (other === node ||
        isInside(other.path, node.path) ||
        other.path === companionFolder(node.path) ||
        isInside(other.path, companionFolder(node.path))),
  )

/**
 * Keeps the image folder in step with its document: from "a/plan.md" to "b/plan 2.md", the path
 * "a/.plan.md.assets/x.png" becomes "b/.plan 2.md.assets/x.png". Anything else just has its
 * leading `from` replaced.
 */
const movedPath = (path: string, from: string, to: string) =>
  path.startsWith(companionFolder(from))
    ? companionFolder(to) + path.slice(companionFolder(from).length)
    : to + path.slice(from.length)

/** Where a node and everything that goes along would come to lie. */
export const itineraryOf = (store: KnowledgeStore, node: KnowledgeNode, to: string) =>
  companyOf(store, node).map((each) => ({ node: each, to: movedPath(each.path, node.path, to) }))

/** Where a node would lie in the trash. */
export const placeInTrash = (store: KnowledgeStore, path: string, user: Person): string =>
  freeName(store, joinPath(joinPath(rootOf(path), TRASH), nameOf(path)), user)

function requireFree(store: KnowledgeStore, path: string, user: Person) {
  if (store.find(path, user)) throw conflict(`Something named "${nameOf(path)}" is already there`)
}

export function requireWritableFolder(store: KnowledgeStore, path: string, user: Person) {
  const { node, access } = store.open(path, user)
  if (node.kind !== 'folder') throw conflict('The destination is not a folder')
  if (!atLeast(access, 'edit')) throw forbidden('You cannot write in this folder')
}

function relocate(
  store: KnowledgeStore,
  node: KnowledgeNode,
  to: string,
  user: Person,
  action: string,
) {
  // Kept aside because the loop below overwrites `node.path`, while the other paths still have to
  // be computed from the old one.
  const from = node.path
  const actor = actorOf(user)
  // Announced while the node still has its old path; the "moved" notice below goes out with the
  // new one.
  store.announce(node, 'deleted')
  // The group is gathered once, before any path changes. Gathered again after the node itself had
  // moved, it would miss the content still under the old path.
  for (const each of companyOf(store, node)) each.path = movedPath(each.path, from, to)
  store.record(node, { action, actor, from_path: from, to_path: to })
  store.announce(node, 'moved')
}

/** What may leave its place. The roots of the tree stay where they are, whoever asks. */
function openMovable(store: KnowledgeStore, path: string, user: Person): KnowledgeNode {
  const { node, access } = store.open(path, user)
  // A move lock raises the bar from "edit" to "full_control"; it does not stop those who have full
  // control.
  const needed = node.rules.moveLocked ? 'full_control' : 'edit'
  // A path of one segment has an empty parent, which marks it as a root.
  if (!atLeast(access, needed) || !parentOf(path)) throw forbidden('You cannot move this item')
  return node
}

export function moveNode(store: KnowledgeStore, source: string, folder: string, user: Person) {
  const node = openMovable(store, source, user)
  requireWritableFolder(store, folder, user)
  if (rootOf(source) !== rootOf(folder)) throw conflict('An item cannot leave its Space')
  // Moving "a/b" into "a/b/c" would leave the folder below its own former path, with no parent to
  // hold it.
  if (folder === node.path || isInside(folder, node.path)) {
    throw conflict('A folder cannot be moved into itself')
  }
  const destination = joinPath(folder, nameOf(source))
  // Moving an item into the folder where it already lies also ends here, as it finds itself at the
  // destination.
  requireFree(store, destination, user)
  relocate(store, node, destination, user, 'move')
  return { sourcePath: source, destinationPath: destination }
}

export function copyNode(store: KnowledgeStore, source: string, folder: string, user: Person) {
  const { node } = store.open(source, user)
  if (isTrashed(source)) throw conflict('Restore the item before you copy it')
  requireWritableFolder(store, folder, user)
  // Unlike a move, a copy avoids a taken name: copying "plan.md" into its own folder gives "plan
  // 2.md".
  const destination = freeName(store, joinPath(folder, nameOf(source)), user)
  // The group is a separate array made before the first copy, so copying a folder into itself does
  // not go on to copy the copies.
  for (const original of companyOf(store, node)) {
    const { kind, content, bytes, content_type, classification } = original
    const path = movedPath(original.path, node.path, destination)
    const copy = store.create({ kind, path, content, bytes, content_type, classification }, user)
    // Emptied before recording, so that the copy's history begins with the "copy" event.
    copy.history = []
    store.record(copy, {
      action: 'copy',
      actor: actorOf(user),
      from_path: original.path,
      to_path: path,
    })
  }
  return { sourcePath: source, destinationPath: destination }
}

/** The path itself, or the first numbered variant that nothing occupies. */
function freeName(store: KnowledgeStore, path: string, user: Person): string {
  // Only the last extension is split off: "plan.tar.gz" becomes the stem "plan.tar" and ".gz", and
  // its first variant is "plan.tar 2.gz".
  const [, stem = path, extension = ''] = /^(.*?)(\.[^./]+)?$/.exec(nameOf(path)) ?? []
  let free = path
  for (let number = 2; store.find(free, user); number += 1) {
    free = joinPath(parentOf(path), `${stem} ${number}${extension}`)
  }
  return free
}

export function trashNode(
  store: KnowledgeStore,
  path: string,
  user: Person,
  clock: DeploymentClock,
): TrashEntry {
  const node = openMovable(store, path, user)
  // Without this check an item in the trash would be moved within it and get a second entry.
  if (isTrashed(path)) throw conflict('This item is in the trash already')
  store.ensureFolder(joinPath(rootOf(path), TRASH), user)
  // Two items of the same name can lie in one trash: the second "plan.md" is stored as "plan
  // 2.md".
  relocate(store, node, placeInTrash(store, path, user), user, 'delete')
  // `original_path` comes from the argument, because `node.path` points into the trash by now. The
  // node's id links the entry to it whatever its name there.
  const entry = {
    id: newId(),
    node_id: node.id,
    user_id: user.id,
    original_path: path,
    trashed_at: isoTime(clock.now()),
    purge_after: isoTime(clock.now() + TRASH_KEPT),
  }
  store.trash.push(entry)
  return entry
}

export function restoreNode(store: KnowledgeStore, entry: TrashEntry, user: Person) {
  const node = store.nodes.find(({ id }) => id === entry.node_id)
  requireFree(store, entry.original_path, user)
  // The folder may have gone since, and comes back with its content.
  let folder = parentOf(entry.original_path)
  // Climbs to the nearest ancestor that still exists: for "sales/q1/drafts/plan.md" with "q1" gone
  // it ends at "sales". It stops at the root even when that cannot be found, and the check below
  // then refuses.
  while (parentOf(folder) && !store.find(folder, user)) folder = parentOf(folder)
  const ground = store.find(folder, user)
  // Comes before `ensureFolder`, so nobody without the right to edit that ancestor gets folders
  // created.
  if (!ground || !atLeast(store.access(ground, user), 'edit')) {
    throw forbidden('You can no longer write where this item was')
  }
  store.ensureFolder(parentOf(entry.original_path), user)
  // When the node no longer exists, nothing is moved and only the entry goes.
  if (node) relocate(store, node, entry.original_path, user, 'restore')
  // `entry` has to be the very object held in `store.trash`: `indexOf` compares by identity, and
  // -1 would make `splice` remove the last entry instead.
  store.trash.splice(store.trash.indexOf(entry), 1)
}

export function purgeNode(store: KnowledgeStore, node: KnowledgeNode) {
  // A set of the nodes themselves, gathered while they are still in the store, keeps the filter
  // below to one lookup for each node.
  const gone = new Set(companyOf(store, node))
  // Puts a new array in place of the old one, so read `store.nodes` afresh after a purge. The
  // entries in `store.trash` are not touched here.
  store.nodes = store.nodes.filter((other) => !gone.has(other))
  store.announce(node, 'deleted')
}
