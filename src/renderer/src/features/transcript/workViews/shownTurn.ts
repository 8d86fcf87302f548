import type { MarkdownMessageProps } from '@renderer/features/markdown'
import type { FileChange } from '../activities/fileChange'
import type { ActivityBubbleRow } from '../activities/rowList'
import { driveSearchActivityCopy } from '../activities/toolCopy/googleToolCopy'
import type { LiveAnswer } from '../chatMessage'
import { googleWorkspaceAnswer } from '../googleFiles/googleLinks'
import { turnDurationMs } from '../turnWork/duration'
import { publicFailureMessage } from '../turnWork/failure'
import { finalAnswerText } from '../turnWork/history'
import { isTerminalLifecycle } from '../turnWork/lifecycle'
import type { TurnLifecycle, TurnWorkHistory, TurnWorkItem } from '../turnWork/records'
import { NO_RESULTS, turnResults, type TurnResults } from './turnResults'
import { isTurnResult, workRows } from './workRows'

/** What there is to see of a turn, whether it runs or was stored long ago. */
export interface ShownTurn {
  lifecycle: TurnLifecycle
  /** Null when nobody knows. */
  durationMs(nowMs: number): number | null
  /** Everything that is not shown in another place. */
  work: readonly TurnWorkItem[]
  /** What is left of the answer of a turn that failed or was stopped is shown as well. */
  answer?: MarkdownMessageProps['text']
  failure?: string
  driveSearches: readonly ActivityBubbleRow[]
  results: TurnResults
}

/** What the message of a turn knows besides the turn's work. */
export interface MessageFacts {
  text?: string
  fileChanges?: readonly FileChange[]
  /** Notifications that are shown as cards in another place. */
  cardNotificationIds?: ReadonlySet<string>
}

/**
 * The texts that make up the answer. Nothing may say so: then it is what the agent wrote last, if it did
 * nothing afterwards.
 */
function answerItems({ presentation, items }: TurnWorkHistory): readonly TurnWorkItem[] {
  const texts = items.filter(({ kind, text }) => kind === 'assistant_text' && text)
  const final = texts.filter(({ displayState }) => displayState === 'final')
  if (final.length > 0) return final
  if (presentation?.finalAnswerClassification === 'final') {
    const lastRound = Math.max(...texts.map(({ round }) => round))
    return texts.filter(({ round }) => round === lastRound)
  }
  return texts.filter((item) => item === items.at(-1))
}

const isDriveSearch = ({ activity }: TurnWorkItem): boolean =>
  activity?.kind === 'tool_call' && driveSearchActivityCopy(activity) !== undefined

export function showStoredTurn(history: TurnWorkHistory, message: MessageFacts = {}): ShownTurn {
  const { presentation } = history
  const { cardNotificationIds } = message
  const items = cardNotificationIds
    ? history.items.filter(
        ({ activity }) => !cardNotificationIds.has(activity?.notificationId ?? ''),
      )
    : history.items
  const lifecycle = presentation?.lifecycle ?? 'succeeded'
  const turn = {
    lifecycle,
    durationMs: (nowMs: number) => turnDurationMs(presentation, nowMs),
    failure: lifecycle === 'failed' ? publicFailureMessage(presentation?.failureKind) : undefined,
  }
  const answer = answerItems({ presentation, items })
  const work = items.filter((item) => !answer.includes(item))
  const written = answer.map(({ text }) => text).join('')
  if (!isTerminalLifecycle(lifecycle))
    return {
      ...turn,
      work,
      answer: written,
      driveSearches: [],
      results: { ...NO_RESULTS, fileChanges: message.fileChanges ?? [] },
    }
  // The message of a failed turn says what went wrong.
  const whole =
    finalAnswerText({ presentation, items }) ??
    (written || (lifecycle === 'failed' ? undefined : message.text))
  const { text, links } = googleWorkspaceAnswer(whole ?? '')
  return {
    ...turn,
    work: work.filter(
      (item) => !isDriveSearch(item) && !(item.activity && isTurnResult(item.activity, lifecycle)),
    ),
    answer: text || undefined,
    driveSearches: work
      .filter(isDriveSearch)
      .flatMap(({ activity }) => workRows(activity, lifecycle)),
    results: { ...turnResults({ presentation, items }, message.fileChanges), googleLinks: links },
  }
}

const ENDS: ReadonlyMap<LiveAnswer['state'], TurnLifecycle> = new Map([
  ['stopped', 'stopped'],
  ['failed', 'failed'],
  ['unstored', 'succeeded'],
])

/** What the agent writes now stands where the finished answer will; what it wrote before is a part of its work. */
export function showLiveTurn(answer: LiveAnswer): ShownTurn {
  const { state, statusNote, liveWorkItems: items, workStartedAtMs } = answer
  const last = items.at(-1)
  const written = last?.kind === 'assistant_text' ? (last.growing ?? last.text) : undefined
  return {
    lifecycle: ENDS.get(state) ?? 'running',
    durationMs: (nowMs) => Math.max(0, nowMs - workStartedAtMs),
    work: written ? items.slice(0, -1) : items,
    answer: written,
    failure: state === 'failed' ? statusNote : undefined,
    driveSearches: [],
    results: { ...NO_RESULTS, fileChanges: answer.fileChanges ?? [] },
  }
}
