/*
 * Holds the typed text and the action that waits for confirmation, and turns keys and clicks into
 * choices. The text goes to `usePaletteGroups`, whose flat `rows` feed the selection while its
 * `groups` are drawn by `PaletteResults`. Enter and a click both end in `run`, which arms an
 * action, performs it or opens a document. Focus stays in the input throughout; the selected row
 * is announced through `aria-activedescendant`.
 */
import { Search } from 'lucide-react'
import { useState, type KeyboardEvent } from 'react'
import type { OpenClick } from '@renderer/features/documents'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { isComposing } from '@renderer/kit/lib/isComposing'
import './PaletteDialog.css'
import { optionId } from './PaletteOption'
import { LISTBOX_ID, PaletteResults } from './PaletteResults'
import type { PaletteDocument, PaletteRow } from './paletteRows'
import type { CommandAction } from './sources/commandActions'
import { usePaletteGroups, type PaletteSources } from './usePaletteGroups'
import { useSelection } from './useSelection'

interface PaletteDialogProps extends PaletteSources {
  onOpenDocument(document: PaletteDocument, event?: OpenClick): void
  onClose(): void
}

/** Finds things while somebody types, and does what they choose. */
export function PaletteDialog({ onOpenDocument, onClose, ...sources }: PaletteDialogProps) {
  // Kept as typed, because the input shows it. Only the search gets it trimmed, so a trailing
  // space does not change the query.
  const [typed, setTyped] = useState('')
  /** Waits for its second confirmation. */
  const [armed, setArmed] = useState<CommandAction | null>(null)
  const { groups, rows, notice, isSearchingContents } = usePaletteGroups(typed.trim(), sources)
  const { selected, point, move } = useSelection(rows, typed)
  // Label and placeholder in one: "Search actions, files, and content", or "Search files and
  // content" where only documents are offered.
  const purpose = `Search ${sources.onlyDocuments ? 'files' : 'actions, files,'} and content`

  function type(text: string) {
    setTyped(text)
    // A new text can bring other rows, so a confirmation begun before it no longer counts.
    setArmed(null)
  }

  function run({ target }: PaletteRow, event?: OpenClick) {
    // `perform` tells an action from a document. An action with an `armedLabel` needs two choices:
    // the first stores it and returns with the palette still open, the second finds the same id
    // and goes on. Choosing another such action in between arms that one instead. Ids are
    // compared, so an action rebuilt between two renders still counts as the same.
    if ('perform' in target && target.armedLabel && armed?.id !== target.id) {
      return setArmed(target)
    }
    // Closing comes first, so whatever the action or the document opens is not followed by a late
    // `onClose`.
    onClose()
    if ('perform' in target) target.perform()
    else onOpenDocument(target, event)
  }

  function onKeyDown(event: KeyboardEvent) {
    // The keys belong to whoever composes a character.
    if (isComposing(event)) return
    const steps = STEPS[event.key]
    if (steps) {
      // Otherwise the arrow keys would also move the caret within the search field.
      event.preventDefault()
      move(steps)
      // Whoever moves away from an armed row and comes back has to confirm it from the start.
      setArmed(null)
    }
    // A key held down sends repeated events. Without this check, one long press on Enter would arm
    // an action and confirm it at once.
    if (event.key === 'Enter' && !event.repeat) {
      event.preventDefault()
      // With no rows there is nothing selected, and Enter does nothing.
      if (selected) run(selected)
    }
  }

  return (
    <AppModal
      ariaLabel="Command palette"
      className="command-palette"
      title={
        <label className="command-palette-search">
          <Search />
          <input
            className="command-palette-field"
            role="combobox"
            aria-label={purpose}
            aria-expanded
            aria-controls={LISTBOX_ID}
            // Before anybody types, the field itself is to be read out.
            aria-activedescendant={
              selected && (typed || selected !== rows[0])
                ? optionId(rows.indexOf(selected))
                : undefined
            }
            aria-autocomplete="list"
            placeholder={`${purpose}…`}
            autoComplete="off"
            autoFocus
            spellCheck={false}
            value={typed}
            onChange={(event) => type(event.target.value)}
            onKeyDown={onKeyDown}
          />
          {isSearchingContents && <Spinner />}
        </label>
      }
      titleAs="div"
      onClose={onClose}
      closeOnBackdrop
    >
      {/* Whatever is clicked on here, the keyboard stays in the search field. */}
      <div onMouseDown={(event) => event.preventDefault()}>
        <PaletteResults
          groups={groups}
          rows={rows}
          selected={selected}
          armedId={armed?.id}
          notice={notice}
          onPoint={point}
          onRun={run}
        />
        {/* Screen readers pass over what changes in a row that they have read. */}
        <p className="visually-hidden" role="alert">
          {armed?.armedLabel}
        </p>
        <footer className="command-palette-keys">
          <span>
            <kbd>↑</kbd> <kbd>↓</kbd> navigate
          </span>
          <span>
            <kbd>↵</kbd> open
          </span>
          <span>
            <kbd>esc</kbd> dismiss
          </span>
        </footer>
      </div>
    </AppModal>
  )
}

/**
 * Any other key yields undefined and falls through to the check for Enter or to the input itself.
 */
const STEPS: Record<string, 1 | -1 | undefined> = { ArrowDown: 1, ArrowUp: -1 }
