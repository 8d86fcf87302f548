/*
 * Draws a tree of folders in which one can be chosen, by mouse or by keyboard. DestinationList
 * holds which folders are open and passes that down through Branch, which calls itself for each
 * open level, to the rows. The rows write their path and whether they can be toggled into data
 * attributes, and the single key handler on the outer element reads them back from the focused
 * button. The chosen path belongs to the caller and comes in as a prop.
 */
import { ChevronDown, ChevronRight, Folder, FolderOpen } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { pressable } from '@renderer/kit/controls/pressable'
import { itemReachedBy } from '@renderer/kit/controls/rovingFocus'
import type { DestinationNode, FilteredDestinations } from './destinations'

/** The class of the buttons that the arrow keys lead through. */
export const DESTINATION = 'destination-item'

interface DestinationListProps extends FilteredDestinations {
  isFiltering: boolean
  selectedPath: string | null
  canChoose(path: string): boolean
  /** What to know of a folder before choosing it. */
  tagsOf(path: string): readonly string[]
  onSelect(path: string): void
}

/**
 * Branch hands all its props on to the next level and replaces only the nodes and the depth.
 */
interface BranchProps extends DestinationListProps {
  depth: number
  openPaths: ReadonlySet<string>
  onToggle(path: string): void
}

/** The folders that can take an item. The arrow keys lead through them. */
export function DestinationList(props: DestinationListProps) {
  const [openPaths, setOpenPaths] = useState<ReadonlySet<string>>(new Set())

  function toggle(path: string) {
    // The set is copied because React skips the update when it gets the same object back.
    const next = new Set(openPaths)
    // Set.delete returns false for a path that wasn't there, which means the folder was closed and
    // is to be opened.
    if (!next.delete(path)) next.add(path)
    setOpenPaths(next)
  }

  function moveByKey(event: KeyboardEvent<HTMLElement>) {
    const { target, currentTarget } = event
    // Keys pressed while something other than a button has the focus are left alone.
    if (!(target instanceof HTMLButtonElement)) return
    const { path = '' } = target.dataset
    // React writes the boolean attribute as text, hence the comparison with 'true'. It is false
    // for folders without children and for all rows during filtering, so the arrows can't toggle
    // those.
    const hasToggle = target.dataset.toggles === 'true'
    const isOpen = openPaths.has(path)
    // Only the arrow that changes something is taken here: right on a closed folder, left on an
    // open one. The opposite arrow goes on to the focus handling below.
    if (hasToggle && event.key === (isOpen ? 'ArrowLeft' : 'ArrowRight')) {
      event.preventDefault()
      return toggle(path)
    }
    // Children of closed folders aren't rendered, so this query yields just the visible rows, in
    // the order they stand on screen.
    const rows = [...currentTarget.querySelectorAll<HTMLButtonElement>(`.${DESTINATION}`)]
    const next = itemReachedBy(event, rows, target, 'vertical')
    if (!next) return
    event.preventDefault()
    next.focus()
  }

  return (
    <div
      className="destination-list"
      role="group"
      aria-label="Folder destinations"
      onKeyDown={moveByKey}
    >
      <Branch {...props} depth={0} openPaths={openPaths} onToggle={toggle} />
    </div>
  )
}

function Branch(props: BranchProps) {
  const { nodes, depth, openPaths, isFiltering } = props
  return nodes.map((node) => {
    // Filtering shows every remaining branch open but leaves openPaths untouched, so the folders
    // opened by hand are open again once the filter is cleared.
    const isOpen = node.children.length > 0 && (isFiltering || openPaths.has(node.path))
    return (
      <div key={node.path} className="destination">
        <DestinationRow {...props} node={node} isOpen={isOpen} />
        {isOpen && (
          <div role="group" aria-label={`${node.name} folders`}>
            <Branch {...props} nodes={node.children} depth={depth + 1} />
          </div>
        )}
      </div>
    )
  })
}

function DestinationRow({
  node: { path, name, children },
  isOpen,
  isFiltering,
  depth,
  matchingPaths,
  selectedPath,
  canChoose,
  tagsOf,
  onSelect,
  onToggle,
}: BranchProps & { node: DestinationNode; isOpen: boolean }) {
  const hasChildren = children.length > 0
  const isSelected = path === selectedPath
  const isChoosable = canChoose(path)
  const isMatch = matchingPaths.has(path)
  const tags = tagsOf(path)
  // During filtering the same chevron is drawn in a plain span, since there is nothing to toggle
  // then.
  const Chevron = isOpen ? ChevronDown : ChevronRight
  return (
    <div
      className={classNames(
        'destination-row',
        isSelected && 'destination-row--selected',
        isMatch && 'destination-row--match',
        isFiltering && isChoosable && !isMatch && 'destination-row--dimmed',
      )}
      style={{ '--depth': depth }}
    >
      {hasChildren && !isFiltering && (
        <button
          type="button"
          className="destination-toggle"
          tabIndex={-1}
          aria-label={`${isOpen ? 'Collapse' : 'Expand'} ${name}`}
          aria-expanded={isOpen}
          onClick={() => onToggle(path)}
        >
          <Chevron />
        </button>
      )}
      {hasChildren && isFiltering && (
        <span className="destination-toggle">
          <Chevron />
        </span>
      )}
      <button
        type="button"
        className={DESTINATION}
        data-path={path}
        data-toggles={hasChildren && !isFiltering}
        title={path}
        aria-pressed={isSelected}
        onClick={() => onSelect(path)}
        {...pressable({ disabled: !isChoosable && 'It lies here already.' })}
      >
        {isOpen ? <FolderOpen /> : <Folder />}
        <span className="destination-name">{name}</span>
        {tags.length > 0 && <small>{tags.join(' · ')}</small>}
      </button>
    </div>
  )
}
