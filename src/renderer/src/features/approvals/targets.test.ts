/*
 * Tests the parsers for Trash moves, folder classifications and their undoing against proposals
 * that are valid except for one change. The builders apply that change before they copy the data
 * into the preview and the intent, so both copies carry it and a refusal does not come from their
 * disagreement. The last tests alter or empty the copies themselves.
 */
import type { JsonRecord } from '@shared/json/records'
import { describe, expect, it } from 'vitest'
import {
  isFolderProposal,
  isUndoProposal,
  parseFolderReview,
  parseUndoReview,
} from './classification/classificationReviews'
import {
  folderProposal,
  setting,
  someDigest,
  trashProposal,
  undoProposal,
} from './testing/proposals'
import { isTrashProposal, isTrashReviewProved, parseTrashReview } from './trash/trashReview'

type Change = [path: string, value: unknown]

describe('the Trash', () => {
  it('takes exactly what the deployment has bound', async () => {
    // Parsing and proving are separate steps, so both have to succeed for the untouched proposal.
    const review = parseTrashReview(trashProposal())
    expect(review && (await isTrashReviewProved(review))).toBe(true)
    // The builder computes its digest while this target is still internal. With public the parser
    // finds no contradiction, and only the digest reveals the change.
    const another = trashProposal(setting('trash_review.0.targets.1.classification', 'public'))
    const changed = parseTrashReview(another)
    expect(changed && (await isTrashReviewProved(changed))).toBe(false)
  })

  // Each value breaks a rule between members or a rule of form. For instance, the one move lists
  // three targets, so a node_count of 2 fails, and no destination lies below brand.
  it.each<Change>([
    ['trash_review.0.targets.1.destination_path', 'operations/Trash/Summer.md'],
    ['trash_review.0.targets.1.source_path', 'operations/Old prices'],
    ['trash_review.0.role', 'companion'],
    ['trash_review.0.node_count', 2],
    ['trash_review.0.note', ''],
    ['trash_directories', ['brand']],
    ['trash_directories', ['operations/Trash', 'operations/Trash']],
    ['trash_binding.target_count', 2],
    ['trash_binding.review_sha256', someDigest('x').toUpperCase()],
    ['policy_generation', 0],
    ['call_id', ''],
  ])('refuses %s as %j', (path, value) => {
    expect(parseTrashReview(trashProposal(setting(path, value)))).toBeNull()
  })

  it('is never reached without a list', () => {
    // The tool name alone still marks this as a Trash proposal, so the missing list leads to null
    // and not to another kind of card.
    const proposal = { ...trashProposal(), preview_json: null }
    expect([isTrashProposal(proposal), parseTrashReview(proposal)]).toEqual([true, null])
  })
})

describe('classifications', () => {
  // Of the builder's three targets two change and two are selected, so 3 is wrong for either
  // count. The plan hash is refused with a prefix that the bulk digests do carry.
  it.each<Change>([
    ['bulk_review.targets.0.after', 'public'],
    ['bulk_review.classification', null],
    ['bulk_binding.changed_count', 3],
    ['bulk_binding.eligible_count', 3],
    ['bulk_binding.note', ''],
    ['plan_hash', `sha256:${someDigest('plan')}`],
    ['expected_storage_path', 'operations'],
  ])('of a folder are refused with %s as %j', (path, value) => {
    // The untouched proposal is parsed first; otherwise a builder that had become invalid would
    // let every case pass.
    expect(parseFolderReview(folderProposal())?.targets).toHaveLength(3)
    expect(parseFolderReview(folderProposal(setting(path, value)))).toBeNull()
  })

  // The third case gives both targets the same path.
  it.each<Change>([
    ['undo_review.targets', []],
    ['undo_review.targets.0.after', 'confidential'],
    ['undo_review.targets.1.path', 'operations/Prices/Partners.md'],
    ['undo_review.targets.0.path', 'x'.repeat(8193)],
    ['undo_review.undo_expires_at', 'soon'],
    ['undo_binding.affected_count', 1],
    ['undo_binding.root_node_id', ''],
  ])('are not taken back with %s as %j', (path, value) => {
    expect(parseUndoReview(undoProposal())?.targets).toHaveLength(2)
    expect(parseUndoReview(undoProposal(setting(path, value)))).toBeNull()
  })

  it('are shown as they will be set, not as a second copy says', () => {
    for (const [proposal, parse, name] of [
      [folderProposal(), parseFolderReview, 'bulk_review'],
      [undoProposal(), parseUndoReview, 'undo_review'],
    ] as const) {
      const intent = structuredClone(proposal.intent_json) as { native_knowledge_write: JsonRecord }
      const { targets } = intent.native_knowledge_write[name] as { targets: unknown[] }
      // Reversing keeps the same rows, so this shows that their order has to agree too.
      targets.reverse()
      expect(parse({ ...proposal, intent_json: intent })).toBeNull()
    }
  })

  it('need no list where the deployment has made none', () => {
    // The tool names stay in place, so unlike for the Trash they are not enough here.
    const bare = { preview_json: {}, intent_json: {} }
    expect(isFolderProposal({ ...folderProposal(), ...bare })).toBe(false)
    expect(isUndoProposal({ ...undoProposal(), ...bare })).toBe(false)
  })
})
