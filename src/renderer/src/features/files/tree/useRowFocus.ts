import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { parentPathFor } from '@shared/knowledge/treePaths'
import { isGalleryImage } from '../galleryImage'
import type { RowPlaces } from './rowPlaces'
import { isNodeRow, type NodeRow, type TreeRow } from './treeRows'

interface RowFocusOptions {
  rows: readonly TreeRow[]
  /** The rows are gone for a moment, and come back as far as they still exist. */
  isReadAnew: boolean
  places: RowPlaces
  scroller: RefObject<HTMLElement | null>
  /** What the page shows beside the tree. */
  activePath: string | null
  onToggle(path: string): void
  onOpenMenu(row: NodeRow, anchor: HTMLElement): void
}

const ROW_HEIGHT = 30
const isMenuKey = ({ key, shiftKey }: KeyboardEvent) =>
  key === 'ContextMenu' || (key === 'F10' && shiftKey)

/** Lets people walk through the tree with the arrow keys, also where no row is drawn yet. */
export function useRowFocus({
  rows,
  isReadAnew,
  places,
  scroller,
  activePath,
  onToggle,
  onOpenMenu,
}: RowFocusOptions) {
  const [focusedKey, setFocusedKey] = useState<string | null>(null)
  /** Gets the focus as soon as it is drawn. */
  const wanted = useRef<string | null>(null)
  const focusedIndex = rows.findIndex((row) => isNodeRow(row) && row.key === focusedKey)

  const itemOf = (key: string) =>
    scroller.current?.querySelector<HTMLElement>(`[data-path="${CSS.escape(key)}"]`) ?? null

  /** Something else may hold the focus, such as a dialog that is just closing. */
  function focusWanted() {
    if (wanted.current === null) return
    const item = itemOf(wanted.current)
    item?.focus({ preventScroll: true })
    if (item && document.activeElement === item) wanted.current = null
  }
  useLayoutEffect(focusWanted)

  const hasFocus = useRef(false)
  const knownRows = useRef(rows)
  /** What had the focus and is gone leaves it to the row above. */
  function keepFocus() {
    if (rows === knownRows.current || isReadAnew) return
    const before = knownRows.current
    knownRows.current = rows
    const { activeElement, body } = document
    if (activeElement !== body)
      hasFocus.current = scroller.current?.contains(activeElement) ?? false
    if (!hasFocus.current || activeElement !== body) return
    const left = new Set(rows.filter(isNodeRow).map(({ key }) => key))
    const index = before.findIndex(({ key }) => key === focusedKey)
    const above = before.slice(0, index + 1).findLast(({ key }) => left.has(key))
    const next = above ?? rows.find(isNodeRow)
    if (next) focusRow(next.key)
  }
  useLayoutEffect(keepFocus)

  function focusRow(key: string) {
    const index = rows.findIndex((row) => row.key === key)
    const element = scroller.current
    if (index < 0 || !element) return
    const top = places.tops[index] ?? 0
    const { scrollTop, clientHeight } = element
    if (top < scrollTop) element.scrollTo({ top })
    else if (top + ROW_HEIGHT > scrollTop + clientHeight) {
      element.scrollTo({ top: top + ROW_HEIGHT - clientHeight })
    }
    wanted.current = key
    setFocusedKey(key)
    focusWanted()
  }

  /** From the rows of an open gallery, the arrows to the sides step through its images. */
  function isInGallery({ key, entry }: NodeRow): boolean {
    const active = rows.find((row) => isNodeRow(row) && row.key === activePath)
    return (
      isNodeRow(active) &&
      [entry, active.entry].every(isGalleryImage) &&
      parentPathFor(key) === parentPathFor(active.key)
    )
  }

  /** The row that a key leads to; undefined for keys that lead nowhere. */
  function rowReachedBy(key: string, row: NodeRow): NodeRow | undefined {
    const nodes = rows.filter(isNodeRow)
    const index = nodes.indexOf(row)
    if (key === 'ArrowDown') return nodes[index + 1]
    if (key === 'ArrowUp') return nodes[index - 1]
    if (key === 'Home') return nodes[0]
    if (key === 'End') return nodes.at(-1)
    if (key === 'ArrowLeft' && isInGallery(row)) return undefined
    if (key === 'ArrowLeft') return nodes.slice(0, index).findLast(({ depth }) => depth < row.depth)
    const next = nodes[index + 1]
    return key === 'ArrowRight' && next && next.depth > row.depth ? next : undefined
  }

  function moveByKey(event: KeyboardEvent) {
    const { target } = event
    if (!(target instanceof HTMLElement) || event.ctrlKey || event.metaKey || event.altKey) return
    const row = rows.filter(isNodeRow).find(({ key }) => key === target.dataset.path)
    if (!row) return
    if (isMenuKey(event)) {
      event.preventDefault()
      if (row.hasMenu) onOpenMenu(row, target)
      return
    }
    const { expansionKey, isOpen } = row
    const toggles = expansionKey !== null && event.key === (isOpen ? 'ArrowLeft' : 'ArrowRight')
    const next = rowReachedBy(event.key, row)
    if (!next && !toggles) return
    event.preventDefault()
    if (toggles) onToggle(expansionKey)
    else if (next) focusRow(next.key)
  }

  return {
    focusedIndex,
    tabStop: rows[focusedIndex]?.key ?? rows.find(isNodeRow)?.key,

    /** The tools in a row count as the row. */
    noteFocus(target: EventTarget) {
      hasFocus.current = true
      const row = target instanceof Element ? target.closest('.file-area-row') : null
      const item = row?.querySelector<HTMLElement>('[data-path]')
      if (item?.dataset.path) setFocusedKey(item.dataset.path)
    },
    /** Not called when the focused element is removed. */
    noteBlur() {
      hasFocus.current = false
    },
    moveByKey,
  }
}
