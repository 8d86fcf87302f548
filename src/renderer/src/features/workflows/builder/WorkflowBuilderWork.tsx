/*
 * Draws what one job did: its events are condensed by `jobWork` into steps, a duration and perhaps
 * an ending, shown under a foldable heading.
 */
import { memo, useMemo } from 'react'
import { BuilderStep, BuilderSteps } from '@renderer/features/builder'
import { WorkTime } from '@renderer/features/transcript'
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import type { WorkflowBuilderEvent } from '@renderer/services/loomwell/workflows/builderApi'
import { jobWork, type WorkStep } from './jobWork'
import './WorkflowBuilderWork.css'

/** What the Builder did for one message: open while it works, folded once it is done. */
export const WorkflowBuilderWork = memo(function WorkflowBuilderWork({
  events,
}: {
  /** Those of its job. */
  events: readonly WorkflowBuilderEvent[]
}) {
  const { durationMs, ending, isOver, steps } = useMemo(() => jobWork(events), [events])
  // The key changes when the job is over. That mounts the disclosure anew, which makes
  // `isInitiallyOpen` count a second time and folds the steps. The ending stands outside, so it
  // can be read while they are folded.
  return (
    <div className="builder-work">
      <Disclosure
        key={isOver ? 'over' : 'running'}
        label={<WorkTime durationMs={durationMs} isOver={isOver} />}
        isInitiallyOpen={!isOver}
      >
        <Steps steps={steps} />
      </Disclosure>
      {ending && <Steps steps={[ending]} />}
    </div>
  )
})

const Steps = ({ steps }: { steps: readonly WorkStep[] }) => (
  <BuilderSteps>
    {steps.map(({ key, state, stateLabel, text }) => (
      <BuilderStep key={key} state={state} stateLabel={stateLabel}>
        {text}
      </BuilderStep>
    ))}
  </BuilderSteps>
)
