/*
 * Chooses which buttons stand beside the draft from the turn's status, its queue and the draft
 * itself. Clicks go to the parent through `onSend` and `onStop`, so nothing is sent from here.
 */
import { ArrowUp, CornerUpRight, Square } from 'lucide-react'
import { RoundButton } from '@renderer/kit/controls/ComposerBox'
import { IconButton } from '@renderer/kit/controls/IconButton'
import type { Pressable } from '@renderer/kit/controls/pressable'
import { isMac } from '@renderer/kit/lib/isMac'
import type { ComposerTurn } from './composerTypes'

export const steerKeys = () => `${isMac() ? '⌘' : 'Ctrl'}+Enter`

interface SendButtonsProps extends Pressable {
  turn?: ComposerTurn
  hasDraft: boolean
  /** The draft is an instruction to the program. */
  isCommand: boolean
  /**
   * True comes from the steer button alone. The arrow passes false even when it is labelled 'Steer
   * response', so the receiver has to look at the turn itself.
   */
  onSend: (steer: boolean) => void
  onStop: () => void
}

/** Sends what is written, on one of its ways, and stops the running answer. */
export function SendButtons({
  turn,
  hasDraft,
  isCommand,
  disabled,
  waiting,
  onSend,
  onStop,
}: SendButtonsProps) {
  // With a running answer that can be stopped, the arrow gives way to the stop button until there
  // is a draft; then both are shown.
  const isBusy = turn?.status === 'streaming'
  const { label, hint = label } = isCommand ? { label: 'Run command' } : wayOf(turn)
  return (
    <>
      {isBusy && turn.queue && hasDraft && !isCommand && (
        <IconButton
          variant="borderless"
          aria-label="Steer (redirect the running turn)"
          title={`${steerKeys()} to steer`}
          disabled={disabled}
          waiting={waiting || !turn.canSteer}
          onClick={() => onSend(true)}
        >
          <CornerUpRight />
        </IconButton>
      )}
      {isBusy && turn.onStop && (
        <RoundButton isStop label="Stop generation" onClick={onStop}>
          <Square />
        </RoundButton>
      )}
      {(!isBusy || !turn.onStop || hasDraft) && (
        <RoundButton
          label={label}
          title={hint}
          disabled={disabled}
          waiting={waiting}
          onClick={() => onSend(false)}
        >
          <ArrowUp />
        </RoundButton>
      )}
    </>
  )
}

/**
 * The label follows the presence of a queue and not its length: an empty array still means 'Queue
 * message for next turn'.
 */
function wayOf(turn: ComposerTurn | undefined): { label: string; hint?: string } {
  if (turn?.status !== 'streaming') return { label: 'Send message' }
  return turn.queue
    ? { label: 'Queue message for next turn' }
    : { label: 'Steer response', hint: 'Steer the running response' }
}
