/*
 * Widens the shared effect check for a chat's own agent. An effect that the shared check accepts
 * passes at once; otherwise its action leads to one of three wider forms, which also depend on the
 * tool that was called. These forms do not repeat the shared rules: they take off or neutralise
 * the additional members, pass the remainder to the shared check, and then judge the additions
 * themselves. Copies may end with differing classifications, moves must disclose what they change,
 * and writes may name a requested path or effects on a web page.
 */
import {
  anything,
  exactly,
  flag,
  isNull,
  listOf,
  nullable,
  oneOf,
  safeInteger,
  text,
  type Check,
  type Checked,
} from '@shared/json/checks'
import { isRecord, type JsonRecord } from '@shared/json/records'
import {
  areDifferent,
  isClassification,
  isIdentifier,
  isLevel,
  isPrefixedDigest,
  isReviewJson,
  isReviewPath,
  isWithin,
} from '../exactReview/reviewValues'
import { isKnowledgeEffect, type KnowledgeEffect } from './knowledgeEffects'

/** What a chat's own agent may do beyond the effects that all agents share. */
export const isMainEffect =
  (operation: string): Check<KnowledgeEffect> =>
  (value): value is KnowledgeEffect => {
    // The operation matters only for the wider forms below, so a shared effect is accepted without
    // looking at it.
    if (isKnowledgeEffect(value)) return true
    if (!isRecord(value) || !isReviewJson(value)) return false
    if (value.action === 'structural_copy') return isClassifyingCopy(value, operation)
    if (value.action === 'structural_move') return isClassifyingMove(value, operation)
    return value.action === 'write_document' && isExtendedWrite(value, operation)
  }

const classificationResult = exactly({
  node_id: isIdentifier,
  source_path: isReviewPath,
  before: isClassification,
  after: isClassification,
})
type ClassificationResult = Checked<typeof classificationResult>
const hasResults = listOf(classificationResult)

/** The results of a copy or move whose parts may end with other classifications than the requested one. */
function resultsOf(effect: JsonRecord): ClassificationResult[] | null {
  // The two classification members are split off because the shared check would insist that each
  // part ends exactly as requested.
  const { classification_effects: results, requested_classification, ...rest } = effect
  const { source_path: root, destination_path, source_node_id } = effect
  if (!hasResults(results) || !isClassification(requested_classification)) return null
  // With every result set back to its earlier value and nothing requested, the shared rule on
  // outcomes holds by construction. What the shared check still tests is the rest: paths, node
  // count and different ids.
  const unchanged = results.map((result) => ({ ...result, after: result.before }))
  // Each result must lie within the source, and the root itself must be among them with its own id
  // and path. A copy or move onto its own path is refused.
  const isSound =
    root !== destination_path &&
    isKnowledgeEffect({
      ...rest,
      requested_classification: null,
      classification_effects: unchanged,
    }) &&
    results.every(({ source_path }) => isWithin(source_path, String(root))) &&
    results.some((each) => each.node_id === source_node_id && each.source_path === root)
  return isSound ? results : null
}

function isClassifyingCopy(effect: JsonRecord, operation: string): boolean {
  const results = operation === 'copyPath' ? resultsOf(effect) : null
  // Ids are already known to differ; this also keeps two nodes from claiming the same source path.
  return results !== null && areDifferent(results.map(({ source_path }) => source_path))
}

/**
 * The result must be a real level, whereas the earlier and the requested classification may be
 * null.
 */
const disclosedChange = {
  node_id: isIdentifier,
  path: isReviewPath,
  before: isClassification,
  requested: isClassification,
  result: isLevel,
  structurally_moved: flag,
}
const selectedChange = exactly({
  ...disclosedChange,
  provenance: oneOf(['selected']),
  source_node_id: isNull,
  source_path: isNull,
})
const propagatedChange = exactly({
  ...disclosedChange,
  provenance: oneOf(['propagated']),
  source_node_id: isIdentifier,
  source_path: isReviewPath,
})
type DisclosedChange = Checked<typeof selectedChange> | Checked<typeof propagatedChange>
/**
 * Provenance separates the two forms: a selected change must have null as its source, a propagated
 * one must name the id and path it follows.
 */
const isDisclosedChange: Check<DisclosedChange> = (value): value is DisclosedChange =>
  selectedChange(value) || propagatedChange(value)

const isRelocation = exactly({
  relocation_authority_version: oneOf([1]),
  relocation_sha256: isPrefixedDigest,
  structurally_moved_count: safeInteger(),
  effect_count: safeInteger(),
  classification_effects: listOf(isDisclosedChange),
})

/** A move that changes classifications, also of documents elsewhere that follow a moved one. */
function isClassifyingMove(effect: JsonRecord, operation: string): boolean {
  // The relocation part is taken off first, since the exact form in the shared check would refuse
  // it as an unknown member.
  const { relocation_review: relocation, ...move } = effect
  const results = operation === 'movePath' ? resultsOf(move) : null
  if (!results || !isRelocation(relocation)) return false
  const { classification_effects: changes, structurally_moved_count, effect_count } = relocation
  const resultById = new Map(results.map((result) => [result.node_id, result]))
  const changeById = new Map(changes.map((change) => [change.node_id, change]))

  // A change that moves with the folder must repeat the result for its node: same path, same
  // earlier value, same outcome. One that does not move must be unknown to the results, lie
  // outside the folder and be propagated, so a selected change at 'c/y' is refused when 'a' moves.
  const isDisclosedRightly = (change: DisclosedChange) => {
    const moved = resultById.get(change.node_id)
    if (change.structurally_moved)
      return (
        moved?.source_path === change.path &&
        moved.before === change.before &&
        moved.after === change.result
      )
    const isInside = isWithin(change.path, String(move.source_path))
    return !moved && !isInside && change.provenance === 'propagated'
  }
  // Propagation goes one step: a disclosed source must itself be selected, stand at the named path
  // and end with the same classification, and at least one of the two must move. When the source
  // is not among the changes, only a moved node may refer to it, because its result already
  // vouches for the change.
  const followsItsSource = (change: DisclosedChange) => {
    if (change.provenance === 'selected') return true
    const source = changeById.get(change.source_node_id)
    if (!source) return change.structurally_moved
    return (
      source.path === change.source_path &&
      source.result === change.result &&
      source.provenance === 'selected' &&
      (source.structurally_moved || change.structurally_moved)
    )
  }
  // The effects are the results plus the changes elsewhere, so 2 results and 1 outside change need
  // an effect_count of 3. A map keeps one entry per id, so a smaller size than the list reveals a
  // repeat. In the last test === binds before ??: a part without a disclosed change must end as it
  // began.
  return (
    structurally_moved_count === move.node_count &&
    effect_count === results.length + changes.filter((each) => !each.structurally_moved).length &&
    changeById.size === changes.length &&
    areDifferent(changes.map((change) => change.path)) &&
    changes.every(
      (change) =>
        change.requested === move.requested_classification &&
        isDisclosedRightly(change) &&
        followsItsSource(change),
    ) &&
    results.every(
      ({ node_id, before, after }) =>
        changeById.get(node_id)?.structurally_moved ?? before === after,
    )
  )
}

/** A write that names the path the agent asked for, or that also changes what a web page tells others. */
function isExtendedWrite({ html_effects, ...write }: JsonRecord, operation: string): boolean {
  // The requested path and the note count as a pair. When the write does not pass as it stands,
  // both must be valid and the remainder must be a shared effect.
  const { requested_path, note, ...shared } = write
  const isWrite =
    isKnowledgeEffect(write) ||
    (isKnowledgeEffect(shared) && isReviewPath(requested_path) && nullable(text)(note))
  return isWrite && (html_effects === undefined || areHtmlEffects(html_effects, write, operation))
}

const hasHtmlEffects = exactly({
  metadata_before: exactly({ live_sync_present: flag, live_sync: anything }),
  metadata_patch: isRecord,
  knowledge_events: listOf(isRecord),
})

/**
 * Turns each expected member into a check for that one text, so an event passes only with exactly
 * these names and values.
 */
const eventOf = (path: unknown, members: JsonRecord) =>
  exactly(
    Object.fromEntries(
      Object.entries({ event_type: 'knowledge.file_changed', path, ...members }).map(
        ([name, value]) => [name, oneOf([String(value)])],
      ),
    ),
  )

/**
 * An operation without an entry has no event to announce, so a write with web effects is refused
 * for it.
 */
const EVENT_ACTIONS = new Map([
  ['createDocument', 'created'],
  ['editDocument', 'edited'],
  ['replaceDocument', 'changed'],
  ['resolveDocumentConflict', 'changed'],
])

function areHtmlEffects(effects: unknown, write: JsonRecord, operation: string): boolean {
  const action = EVENT_ACTIONS.get(operation)
  const { destination_path: path } = write
  if (!hasHtmlEffects(effects) || !action || write.operation !== operation) return false
  const { metadata_before, metadata_patch, knowledge_events: events } = effects
  const { live_sync, live_sync_present } = metadata_before
  // Only a rewrite can start sync or touch a page that already has it; a new document has no
  // earlier state.
  const rewrites = operation === 'replaceDocument' || operation === 'editDocument'
  const startsSync = exactly({ live_sync: oneOf([true]) })(metadata_patch)
  // Depends on the state before the write. A patch that starts sync needs that state to be absent,
  // so such a write still announces itself once.
  const isAnnouncedTwice = rewrites && isLive(live_sync)
  // Without an earlier sync entry its value must be null, and a created document cannot have one.
  // The patch is either empty or just turns sync on. The first event names the tool; a live page
  // needs the second one from the agent as well, in this order.
  return (
    /\.html?$/i.test(String(path)) &&
    (live_sync_present ? operation !== 'createDocument' : live_sync === null) &&
    (Object.keys(metadata_patch).length === 0 || (startsSync && rewrites && !live_sync_present)) &&
    events.length === (isAnnouncedTwice ? 2 : 1) &&
    eventOf(path, { action, source: 'loomwell_tool', tool: operation })(events[0]) &&
    (!isAnnouncedTwice || eventOf(path, { action: 'changed', source: 'agent' })(events[1]))
  )
}

/**
 * An empty object or list counts as not live although it is truthy in JavaScript: {} gives false,
 * ['x'] gives true. Other values go by their truthiness.
 */
const isLive = (sync: unknown): boolean =>
  isRecord(sync) || Array.isArray(sync) ? Object.keys(sync).length > 0 : Boolean(sync)
