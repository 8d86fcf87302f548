import { NotebookText, X } from 'lucide-react'
import type { ReactNode } from 'react'
import type { MeetingOverlayState, MicrophoneStatus } from '@shared/bridge'
import { RecordingControl, RecordingMeter } from '@renderer/features/recordings'
import logo from '@renderer/kit/assets/loomwell-logo.png'
import { Button } from '@renderer/kit/controls/Button'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { pressable } from '@renderer/kit/controls/pressable'
import { Spinner } from '@renderer/kit/controls/Spinner'
import type { ElapsedTime } from './elapsedTime'
import './MeetingOverlayBar.css'

export type BarAction = 'start' | 'stop' | 'summary' | 'dismiss'

export interface MeetingOverlayBarProps {
  state: MeetingOverlayState
  elapsed: ElapsedTime
  heights: readonly number[]
  /** What was asked for and has not happened yet. */
  busy: BarAction | null
  onPress(): void
  onStart(): void
  onStop(): void
  onRetryMicrophone(): void
  onOpenSummary(): void
  onDismiss(): void
  onOpenSettings(): void
}

/** The small bar over all programs: whether to record, that it records, and what came of it. */
export function MeetingOverlayBar(props: MeetingOverlayBarProps) {
  const { state, elapsed, heights, busy } = props
  const { mode } = state
  const close = (label: string) => (
    <IconButton
      variant="borderless"
      size="xs"
      aria-label={label}
      waiting={busy === 'dismiss' || busy === 'summary'}
      onClick={props.onDismiss}
    >
      <X />
    </IconButton>
  )
  const frame = (content: ReactNode, label?: string) => (
    <div
      className="meeting-bar"
      data-mode={mode}
      role={label ? 'group' : undefined}
      aria-label={label}
      onPointerDown={props.onPress}
    >
      {content}
    </div>
  )

  if (mode === 'hidden') return frame(null)
  if (mode === 'prompt') {
    return frame(
      <>
        <Logo />
        <Named as="Start recording">
          <RecordingControl
            aria-label="Start recording"
            waiting={busy === 'start'}
            onClick={props.onStart}
          />
        </Named>
        <div className="meeting-bar__close">{close('Dismiss meeting prompt')}</div>
      </>,
    )
  }
  if (mode === 'recording') {
    return frame(
      <>
        <Logo>
          <MicrophoneMark status={state.micStatus} onRetry={props.onRetryMicrophone} />
        </Logo>
        <div className="meeting-bar__time" role="timer" aria-label={elapsed.spoken}>
          {elapsed.shown}
        </div>
        <div>
          <RecordingMeter heights={heights} />
        </div>
        <div>
          <RecordingControl
            recording
            aria-label="Stop recording"
            waiting={busy === 'stop'}
            onClick={props.onStop}
          />
        </div>
      </>,
    )
  }
  if (mode === 'processing') {
    return frame(
      <>
        <Logo />
        <div className="meeting-bar__busy">
          <Spinner />
        </div>
      </>,
      'Processing recording',
    )
  }
  if (mode === 'ready') {
    return frame(
      <>
        <Logo />
        <Named as="Open recording summary">
          <button
            type="button"
            className="meeting-bar__open"
            aria-label="Open recording summary"
            onClick={props.onOpenSummary}
            {...pressable({ waiting: busy === 'summary' })}
          >
            <NotebookText />
          </button>
        </Named>
        <div className="meeting-bar__close">{close('Dismiss recording summary')}</div>
      </>,
      'Recording ready',
    )
  }
  const isSilent = mode === 'mic-start-failed'
  return frame(
    <>
      {!isSilent && <i className="meeting-bar__dot" aria-hidden="true" />}
      <p role="status">{isSilent ? 'Microphone didn’t start' : 'System audio permission needed'}</p>
      {isSilent ? (
        <Button variant="primary" waiting={busy === 'start'} onClick={props.onStart}>
          Retry
        </Button>
      ) : (
        <Button variant="primary" onClick={props.onOpenSettings}>
          Open Settings
        </Button>
      )}
      <IconButton variant="borderless" size="xs" aria-label="Dismiss" onClick={props.onDismiss}>
        <X />
      </IconButton>
    </>,
  )
}

const Logo = ({ children }: { children?: ReactNode }) => (
  <div className="meeting-bar__logo">
    <img src={logo} alt="Loomwell" draggable={false} />
    {children}
  </div>
)

/** A tooltip that covers the neighbours of its control: the window has no room around the bar. */
const Named = ({ as, children }: { as: string; children: ReactNode }) => (
  <div className="meeting-bar__named" data-name={as}>
    {children}
  </div>
)

interface MicrophoneMarkProps {
  status: MicrophoneStatus | undefined
  onRetry(): void
}

function MicrophoneMark({ status, onRetry }: MicrophoneMarkProps) {
  if (status === 'starting') {
    return (
      <span className="meeting-bar__mark meeting-bar__named" data-name="Starting mic">
        <i role="status" aria-label="Starting microphone" />
      </span>
    )
  }
  if (status !== 'not-responding') return null
  return (
    <span
      className="meeting-bar__mark meeting-bar__mark--lost meeting-bar__named"
      data-name="Retry mic"
    >
      <button
        type="button"
        aria-label="Microphone not responding. Retry microphone"
        onClick={onRetry}
      >
        !
      </button>
    </span>
  )
}
