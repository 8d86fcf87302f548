/*
 * Decides whether a proposal is a classification undo or a folder classification, and turns it
 * into a review that can be shown. Recognising and parsing are separate steps: the first looks
 * only at the tool name and at which members exist, the second returns null unless everything
 * fits. Parsing checks the shape of the review in the preview, then compares it with the copy in
 * the intent, and finally holds the binding's counts and ids against the review itself. The review
 * types are derived from the checks, so a change to a check changes what the tables receive.
 */
import {
  anything,
  exactly,
  filledText,
  flag,
  listOf,
  nullable,
  oneOf,
  text,
  textOfLength,
  where,
  type Checked,
} from '@shared/json/checks'
import { isRecord, type JsonRecord, recordOf } from '@shared/json/records'
import { utf8Length } from '@shared/text/utf8'
import type { ChangeProposal } from '../changeProposal'
import { isSameJson } from '../exactReview/canonicalJson'
import { readInstant } from '../exactReview/instants'
import {
  areDifferent,
  isClassification,
  isDigest,
  isLevel,
  isPrefixedDigest,
  MAX_PATH_LENGTH,
} from '../exactReview/reviewValues'

const MAX_TARGETS = 4096
/**
 * For an undo this limit is reached long before MAX_TARGETS: 32,768 bytes over 4096 targets would
 * leave 8 bytes each, less than the member names of one target take.
 */
const MAX_UNDO_BYTES = 32_768

/**
 * Measured in UTF-8 bytes, not in characters: 4096 times 'é' is 8192 bytes and just fits.
 */
const isPath = where(filledText, (path) => utf8Length(path) <= MAX_PATH_LENGTH)
/**
 * Two entries for one path could promise it two different levels; the tables also use the path as
 * their row key.
 */
const haveOwnPaths = (targets: readonly { path: string }[]) =>
  areDifferent(targets.map(({ path }) => path))

/**
 * An undo has to change something: the list may not be empty, and no target may have the same
 * level before and after. The deadline only has to be a readable moment here.
 */
const isUndoReview = where(
  exactly({
    version: oneOf([1]),
    original_operation_id: textOfLength(1, 255),
    original_kind: oneOf(['direct', 'bulk']),
    root_path: isPath,
    undo_expires_at: where(text, (moment) => readInstant(moment) !== null),
    targets: listOf(
      where(
        exactly({
          path: isPath,
          before: isClassification,
          after: isClassification,
          source_path: nullable(isPath),
        }),
        ({ before, after }) => before !== after,
      ),
      MAX_TARGETS,
    ),
  }),
  (review) =>
    review.targets.length > 0 &&
    haveOwnPaths(review.targets) &&
    utf8Length(JSON.stringify(review)) <= MAX_UNDO_BYTES,
)
export type UndoReview = Checked<typeof isUndoReview>

/**
 * Targets that keep their level are allowed here, and so is an empty list, for which both final
 * conditions hold. Each `after` must be the requested level, so a row can never show another
 * result than the heading does.
 */
const isBulkReview = where(
  exactly({
    version: oneOf([1]),
    root_path: isPath,
    classification: isLevel,
    targets: listOf(
      exactly({
        path: isPath,
        before: isClassification,
        after: isClassification,
        source_path: nullable(isPath),
        selected: flag,
      }),
      MAX_TARGETS,
    ),
  }),
  ({ classification, targets }) =>
    haveOwnPaths(targets) && targets.every(({ after }) => after === classification),
)
export type FolderReview = Checked<typeof isBulkReview>

/**
 * The members left open to anything are compared with === in parseFolderReview against the
 * review's level and the numbers counted from its targets, which settles their type as well.
 */
const isFolderBinding = exactly({
  root_node_id: text,
  classification: anything,
  manifest_hash: isPrefixedDigest,
  bulk_sha256: isPrefixedDigest,
  authority_sha256: isDigest,
  eligible_count: anything,
  affected_count: anything,
  changed_count: anything,
})

/** What the card shows, and what the deployment will carry out. */
function bothCopies({ preview_json, intent_json }: ChangeProposal) {
  const preview = recordOf(preview_json)
  const intent = recordOf(intent_json)
  // The approved part is still of unknown shape, so both parsers test it with isRecord before they
  // read from it.
  return { preview, intent, approved: intent.native_knowledge_write }
}

const hasAny = (record: JsonRecord, names: readonly string[]) =>
  names.some((name) => Object.hasOwn(record, name))

/**
 * Strict equality, so two nested objects would not agree even with the same content, and a name
 * absent from both records would. It suits plain values whose presence is tested elsewhere.
 */
const agree = (one: JsonRecord, other: JsonRecord, names: readonly string[]) =>
  names.every((name) => one[name] === other[name])

/**
 * The hash needs a form check besides the comparison, because two absent hashes would be equal
 * too.
 */
const isSamePlan = (preview: JsonRecord, approved: JsonRecord, root: string) =>
  preview.exact === true &&
  isDigest(preview.plan_hash) &&
  preview.plan_hash === approved.plan_hash &&
  preview.expected_storage_path === root &&
  approved.expected_storage_path === root

/** Whether classifications are to be set back, and the proposal says exactly which. */
export function isUndoProposal(proposal: ChangeProposal): boolean {
  const { preview, intent } = bothCopies(proposal)
  // Presence is enough, whatever the value: a proposal with a broken binding is still recognised
  // as an undo, and parseUndoReview then answers null for it.
  return (
    proposal.tool_name === 'undoClassification' &&
    (hasAny(intent, ['native_knowledge_write']) || hasAny(preview, ['undo_binding', 'plan_hash']))
  )
}

export function parseUndoReview(proposal: ChangeProposal): UndoReview | null {
  const { preview, approved } = bothCopies(proposal)
  const { undo_review: review, undo_binding: binding } = preview
  if (!isRecord(approved) || !isRecord(binding) || !isUndoReview(review)) return null
  const approvedBinding = approved.undo_binding
  // The reviews are compared as canonical JSON, so a different order of members does no harm. The
  // binding's own values are tested before agree compares them with the approved copy, since agree
  // alone would accept members that both lack.
  const isBound =
    isUndoReview(approved.undo_review) &&
    isSameJson(review, approved.undo_review) &&
    isRecord(approvedBinding) &&
    isSamePlan(preview, approved, review.root_path) &&
    filledText(binding.root_node_id) &&
    binding.root_node_id === preview.target_document_id &&
    isPrefixedDigest(binding.undo_sha256) &&
    isDigest(binding.authority_sha256) &&
    binding.original_operation_id === review.original_operation_id &&
    binding.affected_count === review.targets.length &&
    agree(binding, approvedBinding, [
      'root_node_id',
      'undo_sha256',
      'authority_sha256',
      'original_operation_id',
      'affected_count',
    ])
  return isBound ? review : null
}

/** Whether a whole folder is to be classified, and the proposal says exactly what is in it. */
export function isFolderProposal(proposal: ChangeProposal): boolean {
  const { preview, intent } = bothCopies(proposal)
  return (
    proposal.tool_name === 'classifyFolder' &&
    (hasAny(intent, ['native_knowledge_write']) ||
      hasAny(preview, ['bulk_review', 'bulk_binding', 'plan_hash', 'execution_id']))
  )
}

export function parseFolderReview(proposal: ChangeProposal): FolderReview | null {
  const { preview, approved } = bothCopies(proposal)
  const { bulk_review: review, bulk_binding: binding, target_document_id } = preview
  // isFolderBinding accepts a fixed set of members, which is why Object.keys(binding) can serve
  // below as the list of names to compare.
  if (!isRecord(approved) || !isFolderBinding(binding) || !isBulkReview(review)) return null
  const approvedBinding = approved.bulk_binding
  const { targets } = review
  // The three counts are taken anew from the targets. With 'internal' requested and three targets,
  // two selected at null and one outside the folder already internal, affected is 3, eligible 2
  // and changed 2; any other number makes the result null.
  const isBound =
    isBulkReview(approved.bulk_review) &&
    isSameJson(review, approved.bulk_review) &&
    isRecord(approvedBinding) &&
    agree(binding, approvedBinding, Object.keys(binding)) &&
    isSamePlan(preview, approved, review.root_path) &&
    binding.root_node_id === target_document_id &&
    approved.target_document_id === target_document_id &&
    binding.classification === review.classification &&
    binding.affected_count === targets.length &&
    binding.eligible_count === targets.filter(({ selected }) => selected).length &&
    binding.changed_count === targets.filter(({ before, after }) => before !== after).length
  return isBound ? review : null
}
