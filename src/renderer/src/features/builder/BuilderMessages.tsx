import { Check, CircleAlert, Minus } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import { MarkdownMessage, type StreamingText } from '@renderer/features/markdown'
import { UserMessage } from '@renderer/features/transcript'
import { classNames } from '@renderer/kit/controls/classNames'
import { Spinner } from '@renderer/kit/controls/Spinner'

/** What a person asked of the Builder. */
export const BuilderRequest = memo(function BuilderRequest({ text }: { text: string }) {
  return <UserMessage text={text} canEdit={false} showActions={false} />
})

/**
 * What the Builder says. Give the whole text the key of the one that was still coming: then nothing of it is
 * drawn again.
 */
export const BuilderAnswer = memo(function BuilderAnswer({
  text,
}: {
  text: string | StreamingText
}) {
  return (
    <div className="builder-answer">
      <MarkdownMessage text={text} preserveSourceText />
    </div>
  )
})

/** "stopped": nobody knows how far it came. */
export type StepState = 'running' | 'done' | 'failed' | 'stopped'

interface BuilderStepProps {
  state: StepState
  /** What the icon says, for assistive technology. */
  stateLabel?: string
  children: ReactNode
}

/** One thing that the Builder has done, in `BuilderSteps`. */
export const BuilderStep = ({ state, stateLabel, children }: BuilderStepProps) => (
  <li className={classNames('builder-step', `builder-step--${state}`)}>
    {STEP_ICONS[state]}
    <span>
      {stateLabel && <span className="visually-hidden">{stateLabel}</span>}
      {children}
    </span>
  </li>
)

const STEP_ICONS: Readonly<Record<StepState, ReactNode>> = {
  running: <Spinner />,
  done: <Check aria-hidden="true" />,
  failed: <CircleAlert aria-hidden="true" />,
  stopped: <Minus aria-hidden="true" />,
}

/** What the Builder did, a line each. */
export const BuilderSteps = ({ children }: { children: ReactNode }) => (
  <ul className="builder-steps">{children}</ul>
)
