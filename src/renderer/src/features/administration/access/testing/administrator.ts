import { type AccessReview, canConfirm, canReviewAgain } from '../createAccessChanges'
import type { AccessWorld } from './accessWorld'
import { openWindow } from './administrationWindow'
import { isGranted, type Wish, wishFor } from './wishes'

export type Administrator = ReturnType<typeof createAdministrator>

/** A change that somebody has confirmed, and what they were told of it. */
interface Confirmation {
  draftId: string
  wish: Wish
  told: 'done' | 'not done' | null
}

/** Somebody who presses only what can be pressed, and remembers what they have confirmed. */
export function createAdministrator(world: AccessWorld, index: number) {
  const kept = new Map<string, string>()
  const confirmations: Confirmation[] = []
  let wish: Wish | null = null
  let refusal: unknown = null
  let window = open()

  function open() {
    const opened = openWindow(world, index, kept)
    opened.changes.store.subscribe(({ lastChange, outcome }, before) => {
      const isSettled = outcome !== null && outcome !== before.outcome
      const isDone = outcome === 'committed' || outcome === 'applied-restricted'
      if (lastChange && lastChange !== before.lastChange) hear('done')
      else if (isSettled) hear(isDone ? 'done' : 'not done')
    })
    return opened
  }
  function hear(told: Confirmation['told']) {
    const last = confirmations.at(-1)
    if (last) last.told ??= told
  }

  const state = () => window.changes.store.getState()
  /** Whether the administration asks to find out about an earlier change before it shows anything else. */
  const isRecovering = () => !state().review && (state().outcome !== null || state().isUnresolved)

  function isAtRest() {
    const { isChecking, isPreparing, isUnresolved, outcome, review } = state()
    return !isChecking && !isPreparing && !isUnresolved && !outcome && !review
  }

  function propose(a: number, b: number) {
    const shown = window.shown()
    wish = shown && wishFor(world, shown, a, b)
    refusal = null
    wish?.propose(window.changes).catch((failure: unknown) => (refusal = failure))
  }

  function decide(review: AccessReview, a: number) {
    const { changes } = window
    if (review.phase === 'confirming') return
    if (a < 0.15) changes.cancel()
    else if (canConfirm(review)) confirm(review)
    else if (review.phase === 'blocked') void changes.checkImpact()
    else if (canReviewAgain(review)) void changes.reviewAgain()
    else if (review.phase !== 'checking') changes.cancel()
  }

  function confirm({ draft }: AccessReview) {
    if (wish && confirmations.at(-1)?.draftId !== draft.id)
      confirmations.push({ draftId: draft.id, wish, told: null })
    void window.changes.confirm()
  }

  return {
    way: world.way,
    state,
    window: () => window,

    /** Why the last change could not be prepared. */
    refusal: () => refusal,

    /** Presses one of the buttons that are there. */
    press(a: number, b: number) {
      const { changes } = window
      const { isChecking, isPreparing, outcome, review } = state()
      if (!window.isOpen()) window.comeBack()
      else if (review) decide(review, a)
      else if (outcome) changes.acknowledge()
      else if (isRecovering()) void (isChecking || changes.resolve(a < 0.7 ? 'check' : 'discard'))
      else if (!isPreparing) propose(a, b)
      else if (a < 0.1) changes.cancel()
    },
    reload() {
      window.close()
      window = open()
    },

    /** Whoever sees no change under way takes it for not done, unless somebody has said so. */
    look() {
      const { isChecking, review } = state()
      // What became of one from before the page was loaded is told when its review is closed.
      const isRefused = review?.phase === 'refused' && review.command !== null
      const isOver = review ? isRefused : !isChecking && !isRecovering()
      if (isOver) hear('not done')
    },

    isAtRest,
    problems(): string[] {
      const problems = isAtRest() ? [] : [`does not come to rest: ${JSON.stringify(state())}`]
      for (const { draftId, told, wish: wanted } of confirmations) {
        const changes = world.carriedOut.filter((each) => each.draftId === draftId)
        if (changes.length !== (told === 'done' ? 1 : 0))
          problems.push(`told wrongly: ${told}, carried out ${changes.length} times`)
        for (const change of changes)
          if (!isGranted(wanted, change))
            problems.push(`not what was wanted: ${JSON.stringify({ wanted, ...change })}`)
      }
      const drafts = (each: Wish) =>
        confirmations.filter(({ told, wish: other }) => other === each && told === 'done')
      if (confirmations.some((each) => drafts(each.wish).length > 1))
        problems.push('carried out twice: by two reviews')
      return problems
    },
    hasConfirmed: (draftId: string) => confirmations.some((each) => each.draftId === draftId),
  }
}
