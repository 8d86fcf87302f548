import { turnDurationMs } from '../turnWork/duration'
import { publicFailureMessage } from '../turnWork/failure'
import type { TurnWorkHistory } from '../turnWork/records'
import { TurnFailure } from './TurnFailure'
import { WorkDisclosure } from './WorkDisclosure'

/** The whole work of a turn without its answer and results, for places that show these in their own way. */
export function TurnWorkChain({ history }: { history: TurnWorkHistory }) {
  const { presentation, items } = history
  if (!presentation) return null
  const { lifecycle, failureKind, terminalAt } = presentation
  const durationMs = (nowMs: number) => turnDurationMs(presentation, nowMs)
  // Nobody works on what waits for a person, also where no record says since when.
  const stoppedAtMs = lifecycle === 'waiting' ? Date.parse(terminalAt ?? '') : undefined
  return (
    <>
      <WorkDisclosure turn={{ lifecycle, durationMs, work: items }} stoppedAtMs={stoppedAtMs} />
      {lifecycle === 'failed' && <TurnFailure message={publicFailureMessage(failureKind)} />}
    </>
  )
}
