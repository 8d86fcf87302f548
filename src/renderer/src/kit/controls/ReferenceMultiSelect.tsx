import { counted } from '@shared/text/counted'
import { Search, X } from 'lucide-react'
import {
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type RefObject,
  useLayoutEffect,
  useRef,
} from 'react'
import { isComposing } from '../lib/isComposing'
import { classNames } from './classNames'
import { pressable, type Pressable } from './pressable'
import { IconButton } from './IconButton'
import './ReferenceMultiSelect.css'
import { itemReachedBy } from './rovingFocus'
import { useFloatingPlacement } from './useFloatingPlacement'
import { usePressOutside } from './usePressOutside'

export interface ReferenceOption extends Pressable {
  key: string
  label: string
  detail?: string
  checked: boolean
  onChange(checked: boolean): void
}

export interface ReferenceToken {
  key: string
  label: string
  onRemove(): void
}

interface ReferencePickerProps {
  id: string
  panelLabel: string
  /** All that were found: without a query the first ten of them show. */
  options: readonly ReferenceOption[]
  query: string
  emptyLabel: string
  loading?: boolean
  loadingLabel?: string
  /** Stands in place of the options. */
  error?: string
  /** Round boxes to tick. */
  circleChecks?: boolean
}

export interface ReferenceMultiSelectProps extends ReferencePickerProps {
  open: boolean
  /** Stands in the field while it is closed and empty. */
  selectedLabel?: string
  /** What was picked, as chips in the field. */
  tokens?: readonly ReferenceToken[]
  placeholder: string
  searchLabel: string
  filterLabel: string
  clearLabel: string
  disabled: boolean
  onOpen(): void
  onClose(): void
  onQueryChange(query: string): void
}

/**
 * Finds by typing what can be ticked. It keeps nothing itself: whoever shows it holds the query, what is open
 * and what was picked, and finds the options.
 */
export function ReferenceMultiSelect(props: ReferenceMultiSelectProps) {
  const { id, open, query, selectedLabel, tokens, disabled, onOpen, onClose, onQueryChange } = props
  const frame = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLInputElement>(null)
  usePressOutside(open, [frame], onClose)

  /** The focus that comes back to the field by itself leaves the panel closed. */
  const isReturning = useRef(false)
  function returnToField() {
    isReturning.current = true
    field.current?.focus()
    isReturning.current = false
  }

  /** The icon and what was picked are parts of the field. */
  function pressField(event: MouseEvent) {
    if (disabled || (event.target instanceof Element && event.target.closest('button, input')))
      return
    event.preventDefault()
    field.current?.focus()
    if (!open) onOpen()
  }

  function removeToken(token: ReferenceToken | undefined) {
    token?.onRemove()
    returnToField()
  }

  function handleKey(event: KeyboardEvent) {
    if (isComposing(event)) return
    if (event.key === 'Escape' && open) {
      // A dialog around the picker stays.
      event.preventDefault()
      event.stopPropagation()
      onClose()
      return returnToField()
    }
    const boxes = [
      ...(frame.current?.querySelectorAll<HTMLElement>('input[type=checkbox]:not(:disabled)') ??
        []),
    ]
    const current = boxes.find((box) => box === document.activeElement)
    if (current && event.key === 'Enter') {
      event.preventDefault()
      return current.click()
    }
    // Whoever types on looks for the next one.
    const isLetter = event.key.length === 1 && event.key !== ' '
    if (current && isLetter && !event.ctrlKey && !event.metaKey && !event.altKey) {
      returnToField()
      return field.current?.select()
    }
    if (!current && event.key !== 'ArrowDown') return
    const next = itemReachedBy(event, boxes, current, 'vertical')
    if (!next) return
    event.preventDefault()
    next.focus()
  }

  function handleFieldKey(event: KeyboardEvent) {
    if (isComposing(event)) return
    // The form around the picker isn't finished yet.
    if (event.key === 'Enter') event.preventDefault()
    if (event.key === 'Backspace' && !query) removeToken(tokens?.at(-1))
  }

  function closeOnLeaving({ relatedTarget }: FocusEvent) {
    const isOutside = relatedTarget instanceof Node && !frame.current?.contains(relatedTarget)
    if (open && isOutside) onClose()
  }

  const chip = !open && !query && !tokens?.length ? selectedLabel : undefined
  return (
    <div ref={frame} className="reference-select" onKeyDown={handleKey} onBlur={closeOnLeaving}>
      <div
        className={classNames(
          'reference-select-field',
          tokens && 'has-tokens',
          disabled && 'is-disabled',
        )}
        role="search"
        aria-label={props.filterLabel}
        onMouseDown={pressField}
      >
        <Search aria-hidden />
        {tokens?.map((token) => (
          <span key={token.key} className="reference-select-chip">
            <span>{token.label}</span>
            <button
              type="button"
              aria-label={`Remove ${token.label}`}
              onClick={() => removeToken(token)}
              {...pressable({ waiting: disabled })}
            >
              <X />
            </button>
          </span>
        ))}
        {chip && (
          <span id={`${id}-selected`} className="reference-select-chip">
            {chip}
          </span>
        )}
        <input
          ref={field}
          id={`${id}-search`}
          type="text"
          role="combobox"
          aria-label={props.searchLabel}
          aria-describedby={chip && `${id}-selected`}
          aria-haspopup="dialog"
          aria-expanded={open}
          aria-controls={open ? `${id}-picker` : undefined}
          autoComplete="off"
          spellCheck={false}
          disabled={disabled}
          placeholder={chip ? '' : props.placeholder}
          value={query}
          onChange={({ target }) => {
            onQueryChange(target.value)
            onOpen()
          }}
          onClick={() => !open && onOpen()}
          // It comes back with the window, too.
          onBlur={() => (isReturning.current = document.activeElement === field.current)}
          onFocus={() => !isReturning.current && !open && onOpen()}
          onKeyDown={handleFieldKey}
        />
        {query && (
          <IconButton
            size="xs"
            variant="borderless"
            aria-label={props.clearLabel}
            waiting={disabled}
            onClick={() => {
              onQueryChange('')
              field.current?.focus()
            }}
          >
            <X />
          </IconButton>
        )}
      </div>
      {open && <ReferencePicker {...props} anchorRef={frame} />}
    </div>
  )
}

/** More would be a list to read, not to choose from. */
const MAX_UNFILTERED = 10

interface AnchoredPickerProps extends ReferencePickerProps {
  anchorRef: RefObject<HTMLElement | null>
}

/** Lies in the top layer, so that nothing around the field cuts it off, and Tab goes on from field to options. */
function ReferencePicker({ anchorRef, ...props }: AnchoredPickerProps) {
  const { id, options, query, loading, error } = props
  const panel = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => panel.current?.showPopover(), [])
  useFloatingPlacement(panel, anchorRef, 'under')

  const isFiltered = query.trim() !== ''
  const visible = isFiltered ? options : options.slice(0, MAX_UNFILTERED)
  const hasMore = visible.length < options.length
  const isListed = !loading && !error && visible.length > 0
  return (
    <div
      ref={panel}
      id={`${id}-picker`}
      className="reference-picker"
      popover="manual"
      role="dialog"
      aria-label={props.panelLabel}
      // Else a press on an option would give the focus to whatever is around the field, and close the list.
      tabIndex={-1}
    >
      <div>
        {/* How many there are, and not all of them each time somebody types. */}
        <div aria-live="polite">
          {loading ? (
            <p className="is-loading">{props.loadingLabel}</p>
          ) : error ? (
            <p className="is-danger">{error}</p>
          ) : (
            <p className={isListed ? 'visually-hidden' : undefined}>
              {isListed ? !hasMore && counted(visible.length, 'result') : props.emptyLabel}
            </p>
          )}
        </div>
        {isListed &&
          visible.map((option) => (
            <label key={option.key}>
              <input
                type="checkbox"
                className={props.circleChecks ? 'is-round' : undefined}
                checked={option.checked}
                onChange={({ target }) => option.onChange(target.checked)}
                {...pressable(option)}
              />
              <span>{option.label}</span>
              {option.detail && <small>{option.detail}</small>}
            </label>
          ))}
        <div aria-live="polite">
          {hasMore && (
            <p className="reference-picker-hint">Showing 10 results. Filter to find more.</p>
          )}
        </div>
      </div>
    </div>
  )
}
