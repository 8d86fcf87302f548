/*
 * Draws the calendar's round button, whose meaning changes with the mode that `orbMode` derives
 * from the state. The same mode settles what a press does, which glow and icon appear, and whether
 * the button is available. Only hovering is kept here; recording and opening are left to the
 * callbacks.
 */
import { MessageCircle } from 'lucide-react'
import { useState } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { pressable } from '@renderer/kit/controls/pressable'
import { TypingDots } from '@renderer/kit/controls/TypingDots'
import './CalendarOrb.css'
import { FluidGlow, type GlowMode } from './FluidGlow'
import { type OrbMode, orbLabel, orbMode, type TalkState } from './orbState'

interface CalendarOrbProps {
  state: TalkState
  level: number
  isLarge?: boolean
  onRecord(): void
  onToggle(): void
}

/**
 * Modes without an entry glow by the pointer instead, as hover or rest.
 */
const GLOWS: Partial<Record<OrbMode, GlowMode>> = {
  stop: 'listening',
  busy: 'working',
  progress: 'working',
}

/** The calendar's button: people speak to it, or open the conversation with it. */
export function CalendarOrb({ state, level, isLarge, onRecord, onToggle }: CalendarOrbProps) {
  const [isHovered, setIsHovered] = useState(false)
  const { canSetUpVoice, isDisabled, isShown, isUnconfirmed, unseen } = state
  const mode = orbMode(state)
  const label = orbLabel(state)
  const opensPanel = mode === 'progress' || mode === 'panel'
  // `isDisabled` blocks only the beginning of a recording. In stop mode the button stays
  // available, so that a running one can be ended.
  const isUnavailable = mode === 'busy' || (mode === 'record' && isDisabled)
  // An unseen end counts only while the panel is closed, an unconfirmed message in either case.
  // During a recording the badge stays away.
  const hasBadge = mode !== 'stop' && (isUnconfirmed || (unseen !== null && !isShown))
  const hint =
    mode === 'panel' && !isShown && canSetUpVoice
      ? '. Set up voice in Settings to talk instead.'
      : ''
  return (
    <button
      type="button"
      className={classNames('calendar-orb', isLarge && 'calendar-orb--large')}
      aria-label={label}
      title={label + hint}
      aria-expanded={opensPanel ? isShown : undefined}
      onClick={opensPanel ? onToggle : onRecord}
      onPointerEnter={() => setIsHovered(true)}
      onPointerLeave={() => setIsHovered(false)}
      {...pressable({ waiting: isUnavailable })}
    >
      <FluidGlow
        mode={GLOWS[mode] ?? (isHovered && !isUnavailable ? 'hover' : 'rest')}
        level={mode === 'stop' ? Math.min(1, level * 5) : 0}
      />
      {mode === 'progress' && <TypingDots />}
      {mode === 'panel' && <MessageCircle />}
      {hasBadge && <i className="calendar-orb-badge" />}
    </button>
  )
}
