/*
 * Builds sample approval requests for changes to documents and folders. Each maker looks up a
 * person's draft nodes and returns an `ask` that wraps the planned effects in a proposal and,
 * except for `forged`, a `carryOut` that performs the change. Plan and execution use the values
 * captured in the same closure, so the two must be edited together. `restore` and `undo` already
 * change the store while the request is being made, because they need something to reverse.
 */
import type { DeploymentClock } from '../clock.ts'
import type { Data } from '../data/index.ts'
import {
  isCompanion,
  joinPath,
  nameOf,
  parentOf,
  rootOf,
  TRASH,
  type KnowledgeNode,
} from '../data/knowledge/nodes.ts'
import {
  copyNode,
  itineraryOf,
  moveNode,
  placeInTrash,
  restoreNode,
  trashNode,
} from '../data/knowledge/relocation.ts'
import { actorOf } from '../data/knowledge/store.ts'
import type { Person } from '../data/people.ts'
import { prefixedDigestOf, type Fields } from './digests.ts'
import { draftsOf } from './drafts.ts'
import { childKnowledgeProposal, mainKnowledgeProposal, type Effect } from './knowledgePlans.ts'
import {
  classificationUndoProposal,
  folderClassificationProposal,
  trashProposal,
} from './manifests.ts'
import type { BlankProposal, ChangeProposal } from './proposal.ts'

/** Something that an agent may not do alone: how it asks, and what happens after a Yes. */
export interface Request {
  ask(blank: BlankProposal): ChangeProposal
  /**
   * Left out where a Yes has nothing to run, as in `forged`.
   */
  carryOut?(): void
}

interface Office {
  clock: DeploymentClock
  data: Data
}
export type MakeRequest = (office: Office, user: Person) => Request

const SENTENCE = 'The box holds one lamp, one plug and one sheet of paper.'

/**
 * Describes one document write. A known node supplies its id, revision and content as the state
 * before, and no classification is requested. Without one those three are null and the new
 * document asks for `internal`. An existing empty document keeps an empty string in `before`,
 * since `??` replaces only null and undefined.
 */
export const writeEffect = (
  operation: string,
  path: string,
  after: string,
  known: KnowledgeNode | undefined,
): Effect => ({
  action: 'write_document',
  destination_path: path,
  operation,
  node_id: known?.id ?? null,
  revision: known?.revision ?? null,
  before: known?.content ?? null,
  after,
  requested_classification: known ? null : 'internal',
})

/**
 * Shared by `write` and `child`, which differ only in the proposal builder they call. The same
 * `after` goes into the effect and into the commit, so the text that is approved is the text that
 * is committed.
 */
function rewriteBox({ data: { knowledge } }: Office, user: Person) {
  const { box } = draftsOf(knowledge, user)
  const after = `# Box\n\n${SENTENCE}\n`
  return {
    effects: [writeEffect('editDocument', box.path, after, box)],
    carryOut: () => knowledge.commit(box, after, actorOf(user), { source: 'agent' }),
  }
}

const write: MakeRequest = (office, user) => {
  const { carryOut, effects } = rewriteBox(office, user)
  return {
    ask: (blank) => mainKnowledgeProposal(blank, 'editDocument', effects, 'Say it in a sentence'),
    carryOut,
  }
}

const child: MakeRequest = (office, user) => {
  const { carryOut, effects } = rewriteBox(office, user)
  return {
    ask: (blank) => childKnowledgeProposal(blank, 'editDocument', effects, 'Say it in a sentence'),
    carryOut,
  }
}

/** What is shown is not what was hashed. */
const forged: MakeRequest = (office, user) => ({
  ask(blank) {
    const proposal = write(office, user).ask(blank)
    // The sentence has no quotes, backslashes or line breaks, so it stands in the JSON text letter
    // for letter and can be found there. Parsing gives a new object, and the fields outside
    // `preview_json` are carried over as `write` made them.
    const tampered = JSON.stringify(proposal.preview_json).replaceAll(SENTENCE, 'The box is empty.')
    const preview_json: Fields = JSON.parse(tampered)
    return { ...proposal, preview_json }
  },
})

const copy: MakeRequest = ({ data: { knowledge } }, user) => {
  const { box, folder } = draftsOf(knowledge, user)
  const destination = joinPath(folder.path, 'Copies')
  // The order follows `carryOut`: first the folder, then the copy that goes into it. A copy keeps
  // its classification, so `before` and `after` are equal and none is requested.
  const effects = [
    { action: 'mkdir', destination_path: destination },
    {
      action: 'structural_copy',
      source_path: box.path,
      destination_path: joinPath(destination, nameOf(box.path)),
      source_node_id: box.id,
      node_count: 1,
      outcome: 'planned',
      requested_classification: null,
      classification_manifest_hash: null,
      classification_effects: [
        {
          node_id: box.id,
          source_path: box.path,
          before: box.classification,
          after: box.classification,
        },
      ],
    },
  ]
  return {
    ask: (blank) => mainKnowledgeProposal(blank, 'copyPath', effects, 'Keep a copy'),
    carryOut() {
      knowledge.ensureFolder(destination, user)
      copyNode(knowledge, box.path, destination, user)
    },
  }
}

/** A move that makes a document confidential, and with it another one that is linked to it. */
const move: MakeRequest = ({ data: { classification, knowledge } }, user) => {
  const { box, folder, names } = draftsOf(knowledge, user)
  const destination = joinPath(folder.path, 'Old')
  const result = 'confidential'
  // The state before the move, spread into the disclosed entry and into the effect so that both
  // name the same node and the same earlier classification.
  const root = { node_id: names.id, before: names.classification }
  const selected = {
    ...root,
    path: names.path,
    requested: result,
    result,
    source_node_id: null,
    source_path: null,
    structurally_moved: true,
    provenance: 'selected',
  }
  // Starts from `selected` and overrides what differs: the linked document stays where it is and
  // names the moved one as the source of its new classification.
  const propagated = {
    ...selected,
    node_id: box.id,
    path: box.path,
    before: box.classification,
    source_node_id: names.id,
    source_path: names.path,
    structurally_moved: false,
    provenance: 'propagated',
  }
  const disclosed = [selected, propagated]
  // One node moves but two change classification, hence `node_count` 1 and `effect_count` 2. These
  // counts are written by hand and must follow `disclosed` if it grows. One digest covers the bare
  // list and the other wraps it under `move`, so they are not interchangeable.
  const effect = {
    action: 'structural_move',
    source_path: names.path,
    destination_path: joinPath(destination, nameOf(names.path)),
    source_node_id: names.id,
    node_count: 1,
    outcome: 'planned',
    requested_classification: result,
    classification_manifest_hash: prefixedDigestOf(disclosed),
    classification_effects: [{ ...root, source_path: names.path, after: result }],
    relocation_review: {
      relocation_authority_version: 1,
      relocation_sha256: prefixedDigestOf({ move: disclosed }),
      structurally_moved_count: 1,
      effect_count: 2,
      classification_effects: disclosed,
    },
  }
  return {
    ask: (blank) => mainKnowledgeProposal(blank, 'movePath', [effect], 'Put the names away'),
    carryOut() {
      knowledge.ensureFolder(destination, user)
      moveNode(knowledge, names.path, destination, user)
      // Both documents are changed in one call, to match the two disclosed entries.
      classification.change([names, box], result, user, { action: 'classify' })
    },
  }
}

/** The groups of a move: the item with what lies in it, then its images. */
function groupsOf({ knowledge }: Data, node: KnowledgeNode, to: string) {
  // Pairs each node with the path it goes to. Only a companion that is a file links back to the
  // item; other targets get null.
  const targets = itineraryOf(knowledge, node, to).map(({ node: each, to: destination_path }) => ({
    source_path: each.path,
    destination_path,
    kind: each.kind === 'file' ? ('file_asset' as const) : each.kind,
    classification: each.classification,
    linked_source_path: isCompanion(each.path) && each.kind === 'file' ? node.path : null,
  }))
  const isImage = ({ source_path }: (typeof targets)[number]) => isCompanion(source_path)
  // Filtering keeps the itinerary's order within each group, which matters because `trashProposal`
  // takes the first target as the head of its group. An item without images gives one group, as
  // the empty second one is dropped.
  const groups = [targets.filter((each) => !isImage(each)), targets.filter(isImage)]
  return groups.filter((group) => group.length > 0)
}

const trash: MakeRequest = ({ clock, data }, user) => {
  const { photos } = draftsOf(data.knowledge, user)
  const groups = groupsOf(data, photos, placeInTrash(data.knowledge, photos.path, user))
  const bin = joinPath(rootOf(photos.path), TRASH)
  // The trash folder is listed for creation only if this person's lookup does not find it;
  // otherwise the list is empty and `mkdir_count` becomes 0.
  const directories = data.knowledge.find(bin, user) ? [] : [bin]
  return {
    ask: (blank) => trashProposal(blank, 'deletePath', groups, directories),
    carryOut: () => void trashNode(data.knowledge, photos.path, user, clock),
  }
}

const restore: MakeRequest = ({ clock, data }, user) => {
  const { slogans } = draftsOf(data.knowledge, user)
  // There must be something in the trash to restore, so the document is put there now and not in
  // `carryOut`. The entry supplies the original path for the preview and is later handed to
  // `restoreNode`.
  const entry = trashNode(data.knowledge, slogans.path, user, clock)
  const groups = groupsOf(data, slogans, entry.original_path)
  const folder = parentOf(entry.original_path)
  const directories = data.knowledge.find(folder, user) ? [] : [folder]
  return {
    ask: (blank) => trashProposal(blank, 'restorePath', groups, directories),
    carryOut: () => restoreNode(data.knowledge, entry, user),
  }
}

const classify: MakeRequest = ({ data: { classification, knowledge } }, user) => {
  const { folder } = draftsOf(knowledge, user)
  // Nodes and hash come from one survey, so the hash in the proposal belongs to the list that is
  // shown and later changed.
  const { manifestHash, nodes } = classification.survey(folder.path, user)
  const after = 'confidential' as const
  // A node that is already confidential still becomes a target, with equal `before` and `after`;
  // it counts as affected but not as changed.
  const targets = nodes.map(({ classification: before, path }) => ({
    path,
    before,
    after,
    source_path: null,
    selected: true,
  }))
  return {
    ask: (blank) => folderClassificationProposal(blank, folder, after, targets, manifestHash),
    carryOut: () => void classification.change(nodes, after, user, { action: 'classify' }),
  }
}

const undo: MakeRequest = ({ data: { classification, knowledge } }, user) => {
  const { folder } = draftsOf(knowledge, user)
  const { nodes } = classification.survey(folder.path, user)
  // The old values are saved by id before the change, since the targets below read
  // `classification` again as the present value. A node that was `internal` thus gets `internal`
  // as its `after`. Nodes that are already public are left out, as there is nothing to reverse for
  // them.
  const before = new Map(nodes.map((node) => [node.id, node.classification]))
  const changing = nodes.filter((node) => node.classification !== 'public')
  const original = classification.change(changing, 'public', user, { action: 'classify' })
  const targets = changing.map(({ classification: now, id, path }) => ({
    path,
    before: now,
    after: before.get(id) ?? null,
    source_path: null,
  }))
  return {
    ask: (blank) => classificationUndoProposal(blank, folder, original, targets),
    carryOut: () => classification.undo(original.operationId, user),
  }
}

/**
 * `satisfies` checks each entry against `MakeRequest` but keeps the literal keys in the type.
 */
export const knowledgeRequests = {
  write,
  copy,
  move,
  child,
  forged,
  classify,
  undo,
  trash,
  restore,
} satisfies Record<string, MakeRequest>
