import type { ReactNode } from 'react'
import type { ChangeProposal } from '../changeProposal'
import { FolderChanges, UndoChanges } from '../classification/ClassificationChanges'
import {
  isFolderProposal,
  isUndoProposal,
  parseFolderReview,
  parseUndoReview,
} from '../classification/classificationReviews'
import { TrashChanges } from '../trash/TrashChanges'
import { isTrashProposal, isTrashReviewProved, parseTrashReview } from '../trash/trashReview'

/** A list of everything that an action reaches. The action needs it, so that without it nobody can allow it. */
export interface TargetReview {
  /** What the agent wants, said above the list. */
  lead: string
  /** Said where the list is incomplete. */
  unavailable: string
  /** Said until it is proved. */
  checking?: string
  /** Null when anything is missing. */
  list: ReactNode
  /** Whether the deployment would do exactly this. Never fails. */
  prove(): Promise<boolean>
}

const isAgreed = () => Promise.resolve(true)
const isRefused = () => Promise.resolve(false)

/** The reviews that a proposal needs; none for most. */
export function targetReviewsOf(proposal: ChangeProposal): TargetReview[] {
  const reviews: TargetReview[] = []
  if (isUndoProposal(proposal)) {
    const review = parseUndoReview(proposal)
    reviews.push({
      lead: 'The agent wants to undo this original classification change for the exact targets below.',
      unavailable:
        'The complete original classification Undo review is unavailable. This action cannot be approved.',
      list: review && <UndoChanges review={review} />,
      prove: review ? isAgreed : isRefused,
    })
  }
  if (isFolderProposal(proposal)) {
    const review = parseFolderReview(proposal)
    reviews.push({
      lead: 'The agent wants to classify the complete target set below.',
      unavailable:
        'The complete folder classification review is unavailable. This action cannot be approved.',
      list: review && <FolderChanges review={review} />,
      prove: review ? isAgreed : isRefused,
    })
  }
  if (isTrashProposal(proposal)) {
    const review = parseTrashReview(proposal)
    reviews.push({
      lead: 'The agent wants to perform the exact Trash changes below.',
      unavailable:
        'The complete original Trash review is unavailable. This action cannot be approved.',
      checking:
        'Checking the complete original Trash review. Yes is unavailable until every target is verified.',
      list: review && <TrashChanges review={review} />,
      prove: review ? () => isTrashReviewProved(review) : isRefused,
    })
  }
  return reviews
}

export const areAllProved = async (reviews: readonly TargetReview[]): Promise<boolean> =>
  (await Promise.all(reviews.map((review) => review.prove()))).every(Boolean)
