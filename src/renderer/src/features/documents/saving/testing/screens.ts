import { createLivePage } from '../../livePage/createLivePage'
import type { SaveSession } from '../saveSessionTypes'

/** What somebody sees of a document, and types into. */
export interface Screen {
  change(edit: (text: string) => string): void
  setCanEdit(canEdit: boolean): void
  /** Newer content that was loaded meanwhile takes the place of the one before. */
  catchUp(): void
  close(): void
}

export function openText(session: SaveSession): Screen {
  let text = session.text()
  const close = session.attach({ showText: (newest) => void (text = newest) })
  return {
    change(edit) {
      text = edit(text)
      session.edit(() => text)
    },
    setCanEdit: session.setCanEdit,
    catchUp: () => undefined,
    close,
  }
}

/** A page whose frame tells each change at once, and only some of them as settled. */
export function openPage(session: SaveSession, random: () => number): Screen {
  const page = createLivePage(session)
  page.setLive(true)
  const close = page.start()
  const newestFrame = () => {
    const { loaded } = page.store.getState()
    return { loaded, root: /<main[^]*<\/main>/.exec(loaded.html)?.[0] ?? '', isTouched: false }
  }
  let frame = newestFrame()
  return {
    change(edit) {
      const { receive } = frame.loaded
      if (!frame.isTouched) receive({ type: 'lw:before', html: frame.root })
      frame = { ...frame, isTouched: true, root: edit(frame.root) }
      receive({ type: 'lw:editing', isEditing: random() < 0.7 })
      receive({ type: 'lw:dirty', html: frame.root })
      if (random() < 0.5) receive({ type: 'lw:commit', html: frame.root })
    },
    setCanEdit(canEdit) {
      session.setCanEdit(canEdit)
      page.setCanEdit(canEdit)
    },
    catchUp() {
      frame.loaded.receive({ type: 'lw:editing', isEditing: false })
      if (page.store.getState().loaded !== frame.loaded) frame = newestFrame()
    },
    close,
  }
}
