/*
 * Decides whether a value completely describes one effect on the knowledge store. The value must
 * first pass as review JSON; its action then picks one exact form, so an unknown action or an
 * extra member is refused rather than half shown. Structural copies and moves go further: they
 * list one result per node, without repeated ids, and a part must end with the requested
 * classification, or keep its earlier one when none is requested. The checks for a sub-agent and
 * for a chat's own agent both build on this one.
 */
import {
  byMember,
  exactly,
  filledText,
  listOf,
  nullable,
  oneOf,
  safeInteger,
  text,
  where,
  type Check,
} from '@shared/json/checks'
import type { JsonRecord } from '@shared/json/records'
import {
  areDifferent,
  isClassification,
  isDigest,
  isIdentifier as id,
  isLevel,
  isPrefixedDigest,
  isReviewJson,
  isReviewPath as path,
} from '../exactReview/reviewValues'

/**
 * 52,428,800 bytes. The bound is inclusive, so 52,428,801 is the first size refused.
 */
const MAX_IMAGE_BYTES = 50 * 1024 * 1024
/**
 * Counts the addresses listed beside source_url: five pass, a sixth refuses the whole effect.
 */
const MAX_REDIRECTS = 5

/** One thing that a plan does to the knowledge store, with every detail of it. */
export type KnowledgeEffect = JsonRecord & { action: string }

/**
 * Plain text is enough inside a form, because this same member has already chosen the form by its
 * exact value.
 */
const action = text
const outcome = oneOf(['planned'])
/**
 * Looks at the scheme alone and ignores its case, so HTTPS: with two slashes passes and file: does
 * not.
 */
const isWebAddress = where(text, (address) => /^https?:\/\//i.test(address))
/**
 * Kept as bare members instead of a finished check, so that the structural form can spread them
 * into its own exact list. The count starts at 1 because the root is a node too: a folder with one
 * document in it has 2.
 */
const movedTargets = {
  action,
  source_path: path,
  destination_path: path,
  source_node_id: id,
  node_count: safeInteger(1),
  outcome,
}
const moved = exactly(movedTargets)

/** Everything in a folder goes along, and each part of it says how it is classified afterwards. */
const structural = where(
  exactly({
    ...movedTargets,
    requested_classification: isClassification,
    classification_manifest_hash: nullable(isPrefixedDigest),
    classification_effects: listOf(
      exactly({
        node_id: id,
        source_path: path,
        before: isClassification,
        after: isClassification,
      }),
    ),
  }),
  ({ node_count, requested_classification, classification_effects: effects }) =>
    effects.length === node_count &&
    areDifferent(effects.map(({ node_id }) => node_id)) &&
    effects.every(({ before, after }) => after === (requested_classification ?? before)),
)

/**
 * The keys are the values of action, so the shared check accepts a new kind of effect only once it
 * has an entry here. Some forms also tie members together. A write names a requested
 * classification exactly when it creates a document: editDocument with 'public' compares false
 * with true and fails. An access grant with an empty list fails as well, since it would grant
 * nothing.
 */
const forms = {
  mkdir: exactly({ action, destination_path: path }),
  copy: exactly({
    action,
    asset_id: id,
    source_node_id: id,
    source_path: path,
    destination_path: path,
    classification_source_node_id: id,
    classification_original_source_node_id: id,
  }),
  grant_access: exactly({
    action,
    outcome,
    grants: where(
      listOf(
        exactly({ asset_id: id, destination_path: path, link_mode: oneOf(['document_image']) }),
      ),
      ({ length }) => length > 0,
    ),
  }),
  create_pointer: exactly({
    action,
    asset_id: id,
    destination_path: path,
    classification: isClassification,
    classification_source_node_id: id,
  }),
  reuse_pointer_and_grant: exactly({
    action,
    asset_id: id,
    node_id: id,
    grant_id: id,
    destination_path: path,
  }),
  replace_document: exactly({
    action,
    destination_path: path,
    node_id: id,
    revision: filledText,
    before: text,
    after: text,
  }),
  shared_copy: moved,
  structural_copy: structural,
  structural_move: structural,
  write_document: where(
    exactly({
      action,
      destination_path: path,
      operation: oneOf([
        'createDocument',
        'replaceDocument',
        'editDocument',
        'resolveDocumentConflict',
      ]),
      node_id: nullable(id),
      revision: nullable(text),
      before: nullable(text),
      after: text,
      requested_classification: isClassification,
    }),
    ({ operation, requested_classification }) =>
      (operation === 'createDocument') === (requested_classification !== null),
  ),
  classification_no_effect: exactly({
    action,
    node_id: id,
    destination_path: path,
    classification: isLevel,
    target_count: oneOf([0]),
    selected_count: oneOf([0]),
    manifest_hash: isPrefixedDigest,
    bulk_sha256: isPrefixedDigest,
  }),
  change_classification: exactly({
    action,
    node_id: id,
    destination_path: path,
    before: isClassification,
    after: isClassification,
  }),
  trash_move: moved,
  restore_move: moved,
  shared_trash: exactly({
    action,
    source_path: path,
    destination_path: path,
    source_node_id: id,
    outcome,
  }),
  materialize_download: exactly({
    action,
    asset_id: id,
    source_url: isWebAddress,
    redirects: listOf(isWebAddress, MAX_REDIRECTS),
    sha256: isDigest,
    size_bytes: where(safeInteger(1), (size) => size <= MAX_IMAGE_BYTES),
    content_type: oneOf(['image/png', 'image/jpeg', 'image/gif', 'image/webp']),
    destination_path: path,
  }),
  create_download_pointer: exactly({ action, asset_id: id, destination_path: path }),
  grant_download_access: exactly({
    action,
    asset_id: id,
    destination_path: path,
    link_mode: oneOf(['downloaded_image']),
  }),
  conditional_download_cleanup: exactly({
    action,
    asset_id: id,
    destination_path: path,
    condition: oneOf(['original_pointer_authoritatively_refused_and_asset_unreferenced']),
  }),
}
/**
 * An action without an entry above, such as 'format_disk', is refused.
 */
const isKnownForm = byMember('action', forms)

/** Whether an effect says everything about itself, and nothing that this program cannot show. */
export const isKnowledgeEffect: Check<KnowledgeEffect> = (value): value is KnowledgeEffect =>
  isReviewJson(value) && isKnownForm(value)
