import { createPageWriter } from '@loomwell/app-html'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { PageInFrame } from '../frames/PageFrame'
import type { SaveSession } from '../saving/saveSessionTypes'
import type { EditMessage, RightMessage } from './frameMessages'

/** One load of a page. What was typed in it is still heard when the next one has taken its place. */
interface LoadedPage extends PageInFrame {
  /** `reply` answers the frame that the message comes from. */
  receive(message: EditMessage, reply?: (answer: RightMessage) => void): void
}

/** A page that people edit in a frame, and the session that stores it. */
export interface LivePage {
  /** What the frame is loaded with; another one only when it has to be loaded again. */
  readonly store: ReadableStore<{ loaded: LoadedPage }>
  /** Settled changes are stored at once; otherwise they wait for `session.save()`. */
  setLive(isLive: boolean): void
  /** Without the right to edit, the page is shown as it is stored, and nothing done in it is heard. */
  setCanEdit(canEdit: boolean): void
  /** Puts an image into the newest text and shows it. */
  insertImage(insert: (page: string) => string): void
  /** Follows the session until the returned function is called, which has settled changes stored. */
  start(): () => void
}

/** Counts all of a window, so that no two frames are taken for the same. */
let loads = 0

/** `onLost` is told of changes that cannot be stored, because the stored page lacks the part they were made in. */
export function createLivePage(session: SaveSession, onLost = () => {}): LivePage {
  let isLive = false
  let canEdit = true

  const storedText = () => session.store.getState().stored.content
  const newestText = () => (canEdit ? session.text() : storedText())

  function load(html: string) {
    let write: (() => ReturnType<typeof createPageWriter>) | null = null
    let shown = () => html
    /** What the frame has told last. */
    let heard = ''
    let hasStarted = false
    let isEditing = false
    /** Something was done in it that is not to be kept. */
    let isOutdated = false
    let reply = (_: RightMessage) => {}
    /** What the frame showed when a newer text came that it does not show yet. */
    let behind: string | null = null

    function writeSince(before: string) {
      write = once(() => createPageWriter(html, before))
    }

    /** What is done without the right to edit is not written later, either. */
    function ignoreUpTo(root: string) {
      if (root === heard) return
      isOutdated = true
      writeSince(root)
      shown = () => html
      if (behind !== null) behind = html
    }

    function takeChange(root: string, isSettled: boolean) {
      const writer = write
      shown = once(() => writer?.()?.(root) ?? html)
      if (isSettled && writer && !writer()) onLost()
      // A card on its way from one list to the other is in neither. A frame that is replaced settles nothing any more.
      session.setAutomatic(isLive && (isSettled || loaded !== page))
      // Somebody may have taken back what they did, or have stored it by now: then nothing is unsaved.
      if (behind === null) session.edit(isSettled ? shown() : shown)
      else {
        session.editBehind(shown(), behind)
        behind = shown()
      }
      if (isLive && isSettled) void session.save()
    }

    /** A page that loads itself anew shows nothing of what was done in it before. */
    function startAgain() {
      write = null
      shown = () => html
      behind = newestText() === html ? null : html
      if (behind !== null) show(newestText())
    }

    /** Somebody has gone on to another field before the next load could be seen: that one waits, too. */
    function keepShown() {
      loaded = page
      store.setState({ loaded })
    }

    const tellRight = () => reply({ type: 'lw:right', canEdit })

    function receive(message: EditMessage, answer = reply) {
      if (message.type === 'lw:start') {
        reply = answer
        tellRight()
        if (hasStarted) startAgain()
        hasStarted = true
      } else if (message.type === 'lw:editing') {
        isEditing = message.isEditing
        if (isEditing && loaded !== page && canEdit && !isOutdated) keepShown()
        if (!isEditing && behind !== null && loaded === page) show(newestText())
      } else if (!canEdit) ignoreUpTo(message.html)
      else if (message.type === 'lw:before') writeSince(message.html)
      else takeChange(message.html, message.type === 'lw:commit')
      if ('html' in message) heard = message.html
    }

    loads += 1
    const page = {
      id: loads,
      html,
      receive,
      tellRight,
      showText(text: string) {
        const own = shown()
        behind = text === own ? null : own
        if (behind === null) return
        // Nobody loses the caret; what they write is joined with the newer text.
        if (!isEditing) show(text)
      },
      isOutdated: () => isOutdated,
      /** Another load takes its place; what is still done here is joined with that one. */
      retire() {
        behind ??= shown()
      },
    }
    return page
  }

  let loaded = load(session.text())
  const store = createStore<{ loaded: LoadedPage }>()(() => ({ loaded }))
  function show(text: string) {
    loaded.retire()
    loaded = load(text)
    store.setState({ loaded })
    saveSettled()
  }

  /** Nobody tells any more whether what was done before has settled. */
  function saveSettled() {
    session.setAutomatic(isLive)
    if (isLive) void session.save()
  }

  return {
    store,
    setLive(next) {
      isLive = next
      session.setAutomatic(isLive)
    },
    setCanEdit(next) {
      if (next === canEdit) return
      const before = newestText()
      canEdit = next
      loaded.tellRight()
      if (newestText() !== before || loaded.isOutdated()) show(newestText())
      else saveSettled()
    },
    insertImage(insert) {
      const text = insert(session.text())
      show(text)
      session.insertImages(text)
    },
    start() {
      session.setAutomatic(isLive)
      const ends = [
        session.attach({ showText: (text) => canEdit && loaded.showText(text) }),
        session.store.subscribe(({ stored }, before) => {
          if (!canEdit && stored !== before.stored) loaded.showText(stored.content)
        }),
      ]
      loaded.showText(newestText())
      return () => {
        session.setAutomatic(isLive)
        ends.forEach((end) => end())
      }
    },
  }
}

function once<Value>(make: () => Value): () => Value {
  let made: { value: Value } | null = null
  return () => (made ??= { value: make() }).value
}
