import { type ClipboardEvent, Fragment, type KeyboardEvent, useRef } from 'react'
import { classNames } from './classNames'
import './CodeBoxes.css'

export interface CodeBoxesProps {
  /** Names the group. */
  label: string
  /** Names one box, counted from 1. */
  boxLabel: (position: number) => string
  /** One character or an empty text for each box. */
  value: readonly string[]
  onChange: (value: string[]) => void
  /** Brings typed or pasted text into the alphabet of the code and drops everything else. */
  normalize: (text: string) => string
  pattern?: string
  inputMode?: 'text' | 'numeric'
  /** Draws a dash after this many boxes. */
  dashAfter?: number
  disabled?: boolean
  invalid?: boolean
  autoFocus?: boolean
  'aria-describedby'?: string
}

/** A code that came by e-mail, one box for each character. */
export function CodeBoxes({
  label,
  boxLabel,
  value,
  onChange,
  normalize,
  pattern,
  inputMode,
  dashAfter,
  disabled = false,
  invalid = false,
  autoFocus = false,
  'aria-describedby': describedBy,
}: CodeBoxesProps) {
  const group = useRef<HTMLDivElement>(null)

  function focusBox(index: number) {
    const boxes = group.current?.querySelectorAll('input')
    const box = boxes?.[Math.max(0, Math.min(index, value.length - 1))]
    box?.focus()
    box?.select()
  }

  function spread(code: string) {
    onChange(value.map((_, index) => code[index] ?? ''))
    focusBox(code.length)
  }

  function change(index: number, text: string) {
    const typed = normalize(withoutFormer(text, value[index] ?? ''))
    if (typed.length > 1) return spread(typed)
    onChange(value.with(index, typed))
    if (typed) focusBox(index + 1)
  }

  function paste(event: ClipboardEvent) {
    event.preventDefault()
    spread(normalize(event.clipboardData.getData('text')))
  }

  function moveByKey(event: KeyboardEvent, index: number) {
    const isFirst = index === 0
    const isLast = index === value.length - 1
    if (event.key === 'ArrowRight' && !isLast) focusBox(index + 1)
    else if (event.key === 'ArrowLeft' && !isFirst) focusBox(index - 1)
    else if (event.key === 'Backspace' && !value[index] && !isFirst) {
      onChange(value.with(index - 1, ''))
      focusBox(index - 1)
    } else return
    event.preventDefault()
  }

  return (
    <div
      ref={group}
      className="code-boxes"
      role="group"
      aria-label={label}
      aria-describedby={describedBy}
    >
      {value.map((character, index) => (
        <Fragment key={index}>
          {index === dashAfter && <span className="code-boxes-dash" aria-hidden="true" />}
          <input
            className={classNames('text-input', 'code-boxes-box')}
            aria-label={boxLabel(index + 1)}
            aria-invalid={invalid || undefined}
            autoCapitalize="characters"
            autoComplete={index === 0 ? 'one-time-code' : 'off'}
            autoFocus={autoFocus && index === 0}
            disabled={disabled}
            inputMode={inputMode}
            pattern={pattern}
            spellCheck={false}
            value={character}
            onChange={(event) => change(index, event.target.value)}
            onFocus={(event) => event.target.select()}
            onKeyDown={(event) => moveByKey(event, index)}
            onPaste={paste}
          />
        </Fragment>
      ))}
    </div>
  )
}

/** A character typed beside the one that a box holds replaces it; longer text is a whole code. */
function withoutFormer(text: string, former: string): string {
  return former && text.length === 2 ? text.replace(former, '') : text
}
