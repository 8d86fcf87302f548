/*
 * Offers one value out of a list that typing filters. A single state, `query`, tells both whether
 * the list is open and what was typed; the listed options and the highlighted row are worked out
 * from it on each render. The focus stays in the field, which handles the keys and points at the
 * highlighted row by id, while the list itself is drawn in a portal under `body`. Enter and mouse
 * both end in `choose`, which reports the value and closes the list; `useFieldFocus` then sees to
 * the focus.
 */
import { ChevronDown, Search } from 'lucide-react'
import {
  type ChangeEvent,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { isComposing } from '../lib/isComposing'
import { classNames } from './classNames'
import './ComboBox.css'
import { type ComboBoxOption, matchingOptions } from './comboBoxOptions'
import { pressable, type Pressable } from './pressable'
import { recoverFocus } from './recoverFocus'
import { useFloatingPlacement } from './useFloatingPlacement'
import { usePressOutside } from './usePressOutside'

export interface ComboBoxProps<Value extends string = string> extends Pressable {
  /**
   * A value that no option has shows the placeholder, and the list then opens on its first row.
   */
  value: Value
  /**
   * Also called when the option that is already chosen is picked again.
   */
  onChange: (value: Value) => void
  options: readonly ComboBoxOption<Value>[]
  id?: string
  placeholder?: string
  emptyLabel?: string
  ariaLabel?: string
  /** Shows the hint of the chosen option under its label. */
  stacked?: boolean
  /**
   * `search` adds a magnifier and has options read out without their hints.
   */
  appearance?: 'default' | 'search'
}

/** One choice out of a list that can be searched by typing. */
export function ComboBox<Value extends string>({
  value,
  onChange,
  options,
  id,
  placeholder,
  emptyLabel = 'No matches',
  disabled,
  waiting,
  ariaLabel,
  stacked = false,
  appearance = 'default',
}: ComboBoxProps<Value>) {
  const generatedId = useId()
  const fieldId = id ?? generatedId
  // The ids of the rows are built on this one, as `<listId>-<index>`. The field and the scrolling
  // both find a row by it, so the forms must agree.
  const listId = `${fieldId}-list`
  const frame = useRef<HTMLDivElement>(null)
  const list = useRef<HTMLDivElement>(null)

  /** Null while the list is closed. */
  const [query, setQuery] = useState<string | null>(null)
  // May point past the end once the list gets shorter; read `highlighted` instead.
  const [wantedIndex, setWantedIndex] = useState(0)
  const isOpen = query !== null
  const unpressable = pressable({ disabled, waiting })
  // Closes a list whose field becomes unpressable while it is open. Setting state while rendering
  // makes React render again at once, and since `query` is null then, this does not repeat.
  if (isOpen && unpressable) setQuery(null)

  const selected = options.find((option) => option.value === value)
  const listed = matchingOptions(options, query ?? '')
  // With a wanted index of 2 and one match left this gives 0. Without matches it is -1, which
  // stands for no highlighted row.
  const highlighted = Math.min(wantedIndex, listed.length - 1)

  // The list is not inside the frame in the page, so both must be named, or a press on an option
  // would count as outside.
  usePressOutside(isOpen, [frame, list], close)
  useFieldFocus(frame, isOpen)

  function open() {
    // An empty text, unlike null, means open. The field goes blank and shows the chosen label as
    // its placeholder.
    setQuery('')
    // This index is into `options` but is used on `listed`, so it relies on an empty query listing
    // all options in their own order.
    setWantedIndex(selected ? options.indexOf(selected) : 0)
  }

  function close() {
    // Drops what was typed, so the field shows the label of the chosen option again.
    setQuery(null)
  }

  function type(event: ChangeEvent<HTMLInputElement>) {
    // Any text opens the list, even an empty one, so typing in a closed field starts a search.
    setQuery(event.target.value)
    setWantedIndex(0)
  }

  function choose(option: ComboBoxOption<Value> | undefined) {
    // Enter in a list without matches ends up here: nothing is reported and the list stays open.
    if (!option) return
    onChange(option.value)
    close()
  }

  function handleKey(event: KeyboardEvent) {
    // While an input method composes text, arrows and Enter belong to it, not to the list.
    if (isComposing(event) || unpressable) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) {
      event.preventDefault()
      // Steps from the row that is visibly highlighted. With three rows, ArrowUp on row 0 gives (0
      // - 1 + 3) % 3 = 2. In an empty list the remainder is NaN, which `|| 0` turns into 0.
      if (isOpen) setWantedIndex((highlighted + step + listed.length) % listed.length || 0)
      else open()
    } else if (isOpen && event.key === 'Enter') {
      // Keeps Enter from submitting a surrounding form while the list is open, also when there is
      // nothing to choose.
      event.preventDefault()
      choose(listed[highlighted])
    } else if (isOpen && event.key === 'Escape') {
      event.preventDefault()
      // React passes the key on to a dialog around the field, which would take it as its own
      // Escape.
      event.stopPropagation()
      close()
    } else if (event.key === 'Tab') close()
  }

  return (
    <>
      <div
        ref={frame}
        className={classNames(
          'combo-box',
          `combo-box--${appearance}`,
          stacked && 'combo-box--stacked',
          selected?.hint && 'has-hint',
        )}
      >
        {appearance === 'search' && <Search className="combo-box-search-icon" />}
        {stacked && !isOpen ? (
          <button
            type="button"
            id={fieldId}
            className="text-input combo-box-field"
            aria-haspopup="listbox"
            aria-expanded={false}
            aria-label={ariaLabel && [ariaLabel, selected?.label].filter(Boolean).join(': ')}
            onClick={open}
            onKeyDown={handleKey}
            {...unpressable}
          >
            <span className={selected ? 'combo-box-label' : 'combo-box-placeholder'}>
              {selected?.label ?? placeholder}
            </span>
            {selected?.hint && <span className="combo-box-hint">{selected.hint}</span>}
          </button>
        ) : (
          <input
            id={fieldId}
            className="text-input combo-box-field"
            role="combobox"
            aria-autocomplete="list"
            aria-controls={isOpen ? listId : undefined}
            aria-expanded={isOpen}
            aria-activedescendant={
              isOpen && highlighted >= 0 ? `${listId}-${highlighted}` : undefined
            }
            aria-label={ariaLabel}
            autoComplete="off"
            autoFocus={stacked}
            spellCheck={false}
            readOnly={unpressable !== undefined}
            placeholder={(isOpen && selected?.label) || placeholder}
            value={query ?? selected?.label ?? ''}
            onChange={type}
            onClick={() => !isOpen && open()}
            onKeyDown={handleKey}
            {...unpressable}
          />
        )}
        <ChevronDown className="combo-box-chevron" />
      </div>
      {isOpen && (
        <ComboBoxList ref={list} anchor={frame} id={listId} label={ariaLabel} stacked={stacked}>
          <ComboBoxOptions
            listId={listId}
            options={listed}
            value={value}
            highlighted={highlighted}
            named={appearance === 'search'}
            onHighlight={setWantedIndex}
            onChoose={choose}
          />
          {listed.length === 0 && <div className="combo-box-empty">{emptyLabel}</div>}
        </ComboBoxList>
      )}
    </>
  )
}

interface ComboBoxListProps {
  ref: RefObject<HTMLDivElement | null>
  anchor: RefObject<HTMLElement | null>
  id: string
  label?: string
  stacked: boolean
  children: ReactNode
}

const LONGEST_LIST_PX = 320

/** Under the field and at least as wide. */
function ComboBoxList({ ref, anchor, id, label, stacked, children }: ComboBoxListProps) {
  // Runs before the browser paints, so the list is not seen at a narrower width first. The field
  // is measured once for each opening; a later change of its width is not followed.
  useLayoutEffect(() => {
    if (ref.current) ref.current.style.minWidth = `${anchor.current?.offsetWidth ?? 0}px`
  }, [ref, anchor])
  useFloatingPlacement(ref, anchor, 'under', undefined, LONGEST_LIST_PX)
  return createPortal(
    <div
      ref={ref}
      id={id}
      className={classNames('combo-box-list', stacked && 'combo-box-list--stacked')}
      role="listbox"
      aria-label={label}
      // Pressing anywhere in the list, its scroll bar too, leaves the focus in the field.
      onMouseDown={(event) => event.preventDefault()}
    >
      {children}
    </div>,
    document.body,
  )
}

interface ComboBoxOptionsProps<Value extends string> {
  listId: string
  /**
   * Already filtered, so an index here counts the visible rows, not all options.
   */
  options: readonly ComboBoxOption<Value>[]
  value: Value
  highlighted: number
  /** Reads out the label alone, without the hint. */
  named: boolean
  onHighlight: (index: number) => void
  /**
   * Called on mouse down with the main button, before any click.
   */
  onChoose: (option: ComboBoxOption<Value>) => void
}

function ComboBoxOptions<Value extends string>({
  listId,
  options,
  value,
  highlighted,
  named,
  onHighlight,
  onChoose,
}: ComboBoxOptionsProps<Value>) {
  useEffect(() => {
    // `nearest` scrolls only when the row is not fully in view. The effect also depends on
    // `options`, because after typing the same index can belong to another row. With -1 no element
    // is found and nothing happens.
    document.getElementById(`${listId}-${highlighted}`)?.scrollIntoView({ block: 'nearest' })
  }, [listId, highlighted, options])

  return options.map((option, index) => (
    <div
      key={option.value}
      id={`${listId}-${index}`}
      className="combo-box-option"
      role="option"
      aria-selected={option.value === value}
      aria-label={named ? option.label : undefined}
      data-highlighted={index === highlighted || undefined}
      onMouseDown={(event) => event.button === 0 && onChoose(option)}
      // Moving, not entering: a list that scrolls under a resting pointer keeps its highlight.
      onPointerMove={() => index !== highlighted && onHighlight(index)}
    >
      <span className="combo-box-label">{option.label}</span>
      {option.hint && <span className="combo-box-hint">{option.hint}</span>}
    </div>
  ))
}

/**
 * After closing, the focus is on the field again, also when a button has taken the place of the
 * text field, and its text is selected so that typing starts a new search.
 */
function useFieldFocus(frame: RefObject<HTMLElement | null>, isOpen: boolean) {
  // False at first, so a combo box that has just appeared does not pull the focus to itself.
  const wasOpen = useRef(false)
  useLayoutEffect(() => {
    // Looked up on each change, because the stacked form swaps a button and a text field that
    // share this class.
    const field = frame.current?.querySelector<HTMLElement>('.combo-box-field')
    if (!isOpen && wasOpen.current) recoverFocus(field)
    // Comes after the focus was recovered, so that a field that has just got it back is selected
    // too. A button has no text to select and is passed over.
    if (!isOpen && field instanceof HTMLInputElement && field === document.activeElement) {
      field.select()
    }
    // Set last, since the checks above need the state from before this change.
    wasOpen.current = isOpen
  }, [frame, isOpen])
}
