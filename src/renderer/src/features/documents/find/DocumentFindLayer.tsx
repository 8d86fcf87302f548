/*
 * Lays a find bar over a document and ties the keyboard to a search that keeps its own state. The
 * typed query is React state; an effect hands it with the content element to `find.search`, and
 * the results come back through `find.store`, which the bar reads for its count and buttons. A
 * listener on the window takes the shortcuts, while the bar's field handles Enter and Escape
 * itself.
 */
import { ChevronDown, ChevronUp, Search, X } from 'lucide-react'
import { type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import { isComposing } from '@renderer/kit/lib/isComposing'
import { isMac } from '@renderer/kit/lib/isMac'
import { shortcutLetter } from '@renderer/kit/lib/shortcutLetter'
import { takesText } from '@renderer/kit/lib/takesText'
import { createFindInPage, type FindInPage } from './createFindInPage'
import './DocumentFindLayer.css'

interface DocumentFindLayerProps {
  /** Holds the document, and this layer too. */
  contentRef: RefObject<HTMLElement | null>
  /** Changes with every document and every revision that is shown. */
  revision: string
}

/**
 * Ctrl and Meta both count on every platform. Shift is left to the caller: F refuses it, G takes
 * it as backwards.
 */
const isChord = (letter: string, event: globalThis.KeyboardEvent) =>
  shortcutLetter(event) === letter && (event.metaKey || event.ctrlKey) && !event.altKey

/** Somebody who writes beside the document means their own text. */
const isWritingElsewhere = (content: HTMLElement | null) =>
  takesText(document.activeElement) && !content?.contains(document.activeElement)

/** Settings or a dialog may lie over the page, or its access may just be checked. */
const isOutOfReach = (content: HTMLElement | null) =>
  Boolean(content?.closest('[inert]') ?? document.activeElement?.closest('[aria-modal="true"]'))

function focusAll(input: HTMLInputElement | null) {
  input?.focus()
  input?.select()
}

/** Finds a text in the document, by the keys that people know from their browser. */
export function DocumentFindLayer({ contentRef, revision }: DocumentFindLayerProps) {
  // Created once per mounted layer. The effects below depend on it, so a new one on each render
  // would restart the search.
  const [find] = useState(() => createFindInPage())
  const [isOpen, setIsOpen] = useState(false)
  const [query, setQuery] = useState('')
  const input = useRef<HTMLInputElement>(null)

  // `revision` isn't read inside, but a new one must start the search again, from the first match.
  // React runs the returned cleanup before the next search, which takes back the old marks and
  // empties the store; an empty query then leaves it empty.
  useEffect(
    () => (contentRef.current ? find.search(contentRef.current, query) : undefined),
    [contentRef, find, query, revision],
  )

  useEffect(() => {
    if (!isOpen) return
    // Must be read before the field takes the focus, or the field itself would be remembered.
    const before = document.activeElement
    focusAll(input.current)
    return () => {
      // Puts the caret back where the person was writing.
      if (document.activeElement === document.body && before instanceof HTMLElement)
        before.focus({ preventScroll: true })
    }
  }, [isOpen])

  // Clearing the query also ends the search, through the cleanup of the search effect, and lets
  // the bar open empty next time.
  function close() {
    setIsOpen(false)
    setQuery('')
  }

  // Keys that are not handled return before `preventDefault`, so the browser keeps them. The
  // listener is renewed with `isOpen`, because Escape and G count only while the bar is open.
  useEffect(() => {
    function onKeyDown(event: globalThis.KeyboardEvent) {
      if (isComposing(event) || isOutOfReach(contentRef.current)) return
      if (isChord('F', event) && !event.shiftKey) {
        if (isWritingElsewhere(contentRef.current)) return
        setIsOpen(true)
        // Serves a bar that is already open, where `setIsOpen(true)` changes nothing and no effect
        // runs. On the first opening the field doesn't exist yet, and the effect on `isOpen`
        // focuses it.
        focusAll(input.current)
      } else if (isOpen && event.key === 'Escape' && !event.defaultPrevented) close()
      else if (isOpen && isChord('G', event)) {
        if (event.shiftKey) find.previous()
        else find.next()
      } else return
      event.preventDefault()
    }
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [contentRef, find, isOpen])

  return (
    isOpen && (
      <FindBar
        inputRef={input}
        find={find}
        query={query}
        onQueryChange={setQuery}
        onClose={close}
      />
    )
  )
}

interface FindBarProps {
  inputRef: RefObject<HTMLInputElement | null>
  find: FindInPage
  query: string
  onQueryChange(query: string): void
  onClose(): void
}

function FindBar({ inputRef, find, query, onQueryChange, onClose }: FindBarProps) {
  const { matches, activeIndex } = useStore(find.store)
  // False as soon as there is a match; otherwise the reason why both step buttons are disabled.
  const refusal =
    matches.length === 0 && (query ? 'The document doesn’t hold this.' : 'Type what to find first.')
  // The index counts from zero: index 2 of 3 matches reads "3/3".
  const count = matches.length > 0 ? `${activeIndex + 1}/${matches.length}` : 'No results'

  function onKeyDown(event: KeyboardEvent) {
    // An Enter that confirms a composed character must not jump to the next match.
    if (isComposing(event)) return
    if (event.key === 'Enter') {
      if (event.shiftKey) find.previous()
      else find.next()
    } else if (event.key === 'Escape') {
      // Ends the event here, so neither the window listener nor a React ancestor acts on the same
      // Escape.
      event.stopPropagation()
      onClose()
    } else return
    // Reached by Enter and Escape only. The F and G chords typed in the field go on to the window
    // listener.
    event.preventDefault()
  }

  return (
    <div className="document-find-bar" role="search">
      <Search aria-hidden="true" />
      <input
        ref={inputRef}
        aria-label="Find in document"
        placeholder="Find in document"
        spellCheck={false}
        value={query}
        onChange={(event) => onQueryChange(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <span className="document-find-count" aria-live="polite">
        {query && count}
      </span>
      <Tooltip text={`Previous match (${isMac() ? '⇧⏎' : 'Shift+Enter'})`}>
        <IconButton
          variant="borderless"
          size="xs"
          aria-label="Previous match"
          disabled={refusal}
          onClick={find.previous}
        >
          <ChevronUp />
        </IconButton>
      </Tooltip>
      <Tooltip text={`Next match (${isMac() ? '⏎' : 'Enter'})`}>
        <IconButton
          variant="borderless"
          size="xs"
          aria-label="Next match"
          disabled={refusal}
          onClick={find.next}
        >
          <ChevronDown />
        </IconButton>
      </Tooltip>
      <Tooltip text="Close (Esc)">
        <IconButton variant="borderless" size="xs" aria-label="Close find" onClick={onClose}>
          <X />
        </IconButton>
      </Tooltip>
    </div>
  )
}
