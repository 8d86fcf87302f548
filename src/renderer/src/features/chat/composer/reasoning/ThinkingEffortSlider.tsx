/*
 * Shows the thinking effort on a button and opens a panel with a slider to change it. The slider
 * works on positions in STOPS, which are translated from the effort on render and back to an
 * effort on change. Hovering, pressing and arrow keys open the same panel, and one state records
 * how it was opened, which decides about focus and about closing.
 */
import { ChevronDown } from 'lucide-react'
import { type CSSProperties, useRef, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { FloatingPanel } from '@renderer/kit/controls/FloatingPanel'
import type { ComposerReasoning } from '../composerTypes'
import { EFFORT_OPTIONS } from './effortOptions'
import './ThinkingEffortSlider.css'

/**
 * "none" has no stop. "low" is shown as "Instant" and read out as "Instant (Low)", but its value
 * stays "low", so the caller never sees the other name.
 */
const STOPS = EFFORT_OPTIONS.filter(({ value }) => value !== 'none').map((option) =>
  option.value === 'low'
    ? { ...option, label: 'Instant', spoken: 'Instant (Low)' }
    : { ...option, spoken: option.label },
)

/** How much the agent thinks before it answers. A pointer only has to come near. */
export function ThinkingEffortSlider({ effort, pending = false, onChange }: ComposerReasoning) {
  const button = useRef<HTMLButtonElement>(null)
  // "nearby" comes from hovering: the panel takes no focus and closes when the pointer leaves.
  // "used" comes from a click, an arrow key or focus inside the panel, and then the panel stays
  // until it is closed. While pending the panel is hidden, whatever this says.
  const [opened, setOpened] = useState<'nearby' | 'used' | null>(null)
  const wanted = STOPS.findIndex(({ value }) => value === effort)
  // An effort without a stop, such as "none", gives -1 and is shown at the first stop, without
  // onChange being called. The filled part of the track follows from the position: with four
  // stops, position 1 gives 1 / 3.
  const position = Math.max(0, wanted)
  const chosen = STOPS[position]
  if (!chosen) return null

  return (
    <span
      className="thinking-effort"
      onPointerEnter={({ pointerType }) => {
        // Touch and pen do not hover, so they open the panel by pressing. A panel already in use
        // keeps its state when the mouse enters.
        if (pointerType === 'mouse' && !pending) setOpened((now) => now ?? 'nearby')
      }}
      onPointerLeave={() => setOpened((now) => (now === 'nearby' ? null : now))}
    >
      <Button
        ref={button}
        variant="ghost"
        className="composer-choice"
        aria-label={`Thinking effort: ${chosen.label}`}
        aria-haspopup="dialog"
        aria-expanded={opened !== null}
        aria-busy={pending || undefined}
        waiting={pending}
        onClick={() => setOpened('used')}
        onKeyDown={(event) => {
          if (pending || (event.key !== 'ArrowUp' && event.key !== 'ArrowDown')) return
          // Keeps the arrow key from scrolling the page while it opens the panel.
          event.preventDefault()
          setOpened('used')
        }}
      >
        <span className="wide-only">Thinking:</span>
        {chosen.label}
        <ChevronDown className="list-box-arrow" />
      </Button>
      {opened && !pending && (
        <FloatingPanel
          label="Thinking effort"
          className="thinking-effort-panel"
          placement="above"
          anchorRef={button}
          takesFocus={opened === 'used'}
          onClose={() => setOpened(null)}
        >
          <div onFocus={() => setOpened('used')}>
            <output aria-live="polite">{chosen.label}</output>
            <div
              className="effort-track"
              style={{ '--reached': position / (STOPS.length - 1) } as CSSProperties}
            >
              <input
                type="range"
                aria-label="Thinking effort"
                aria-valuetext={chosen.spoken}
                min={0}
                max={STOPS.length - 1}
                step={1}
                value={position}
                onChange={({ target }) => {
                  // The input reports its position as text, so "1" becomes 1 and selects the
                  // second stop.
                  const stop = STOPS[Number(target.value)]
                  if (stop) onChange(stop.value)
                }}
              />
            </div>
            <ol aria-hidden="true">
              {STOPS.map(({ value, label }) => (
                <li key={value}>{label}</li>
              ))}
            </ol>
            <p>{chosen.help}</p>
          </div>
        </FloatingPanel>
      )}
    </span>
  )
}
