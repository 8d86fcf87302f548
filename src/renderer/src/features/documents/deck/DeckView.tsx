/*
 * Shows a Markdown document as slides and lets those who may edit switch to its text. DeckView
 * chooses between a plain read-only deck and an editable one that works on a save session. In the
 * editable deck, the slides, the presentation and the text editor all draw on that session, so
 * edits show up as slides before they are saved. The places in the slides and in the text are held
 * above both views, which are mounted in turn.
 */
import { Play, Presentation as PresentationBoard, SquarePen } from 'lucide-react'
import { type RefObject, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { PanelTool } from '@renderer/kit/controls/PanelTool'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import { isInSight } from '@renderer/services/loomwell/workspaceEvents'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { frameTitle } from '../frames/framedPage'
import type { ImagePlace } from '../images/documentImages'
import { deckText } from '../saving/documentFormat'
import { useSaveSession } from '../saving/saveSessions'
import { type TextPlace, TextSource } from '../source/TextSource'
import { AccessStatus } from '../toolbar/AccessStatus'
import { DocumentToolbar } from '../toolbar/DocumentToolbar'
import { ReadOnlyStatus } from '../toolbar/ReadOnlyStatus'
import { SaveButton } from '../toolbar/SaveButton'
import { SaveIndicator } from '../toolbar/SaveIndicator'
import { DeckConflict } from './DeckConflict'
import { DeckFrame } from './DeckFrame'
import type { SlidePlace } from './deckPage'
import './DeckView.css'
import { Presentation } from './Presentation'

interface DeckViewProps {
  document: LoomwellDocument
  place: ImagePlace
  /** Absent until it is known; then people may already begin. */
  permissionLevel?: string
  /** Where the tools stand; without it they head the deck. */
  toolbarHost?: HTMLElement | null
  /** The deck has the room of a whole page. */
  canPresent?: boolean
  /** Tells whether the text is open. */
  onEdit?: (isEditing: boolean) => void
}

/** A Markdown document that is shown as slides, and edited as text. */
export function DeckView(props: DeckViewProps) {
  const connection = useConnection()
  const { document, toolbarHost } = props
  // Without a connection, or with access that comes only from the company-wide search, no save
  // session is opened and the content is shown as loaded.
  if (connection && document.accessSource !== 'company_wide') {
    // The key gives another document a fresh component, so neither the open editor nor the
    // remembered places carry over to it.
    return <EditableDeck key={document.id} {...props} connection={connection} />
  }
  return (
    <div className="deck-view">
      <DocumentToolbar host={toolbarHost}>
        <ReadOnlyStatus isKept={false} />
        <PresentButton {...props} text={document.content} />
      </DocumentToolbar>
      <Slides {...props} text={document.content} />
    </div>
  )
}

interface SlidesProps extends DeckViewProps {
  text: string
  at?: RefObject<SlidePlace | undefined>
}

/**
 * The read-only deck passes no `at`, and DeckFrame then keeps the place by itself.
 */
const Slides = ({ document, place, text, at }: SlidesProps) => (
  <div className="deck-stage">
    <DeckFrame text={text} title={frameTitle(document)} place={place} at={at} />
  </div>
)

function EditableDeck({ connection, ...props }: DeckViewProps & { connection: Connection }) {
  const { document, permissionLevel, toolbarHost, onEdit } = props
  const session = useSaveSession(connection, document, deckText)
  const { access, isDirty, stored } = useStore(session.store)
  // A level that is not known yet counts as editable; only read_only closes the text.
  const canEdit = permissionLevel !== 'read_only'
  useEffect(() => session.setCanEdit(canEdit), [session, canEdit])
  const [isEditing, setIsEditing] = useState(false)
  // People go to and fro between a line and its slide.
  const slideAt = useRef<SlidePlace>(undefined)
  // Held here because switching unmounts the text or the slides, and a ref inside either would be
  // lost with it.
  const textAt = useRef<TextPlace>(null)
  // Setting state while rendering makes React start over before it shows the children, so the
  // editor does not linger once the right is gone. Regaining the right does not reopen it.
  if (isEditing && !canEdit) setIsEditing(false)
  // The cleanup reports false on unmounting too, so the caller is not left believing that the text
  // is open. It also runs before each new report: closing the text tells the caller false twice.
  useEffect(() => {
    onEdit?.(isEditing)
    return () => onEdit?.(false)
  }, [onEdit, isEditing])
  // Whoever loses the right to edit with unsaved changes sees the stored content, while
  // ReadOnlyStatus is told that there are such changes.
  const text = canEdit && isDirty ? session.text() : stored.content
  return (
    <div className="deck-view">
      <DocumentToolbar host={toolbarHost}>
        {!canEdit && <ReadOnlyStatus isKept={isDirty} />}
        {canEdit && (isEditing || isDirty) && (
          <SaveIndicator session={session} isUploading={false} />
        )}
        {canEdit && (
          <PanelTool
            label={isEditing ? 'View slides' : 'Edit markdown'}
            aria-pressed={isEditing}
            onClick={() => setIsEditing(!isEditing)}
          >
            {isEditing ? <PresentationBoard /> : <SquarePen />}
          </PanelTool>
        )}
        <PresentButton {...props} text={text} />
        {isEditing && <SaveButton session={session} />}
      </DocumentToolbar>
      {canEdit && <DeckConflict session={session} />}
      {!isInSight(access) && <AccessStatus access={access} />}
      <div className="deck-content" hidden={!isInSight(access)}>
        {isEditing ? (
          <TextSource session={session} label="Deck markdown source" at={textAt} />
        ) : (
          <Slides {...props} text={text} at={slideAt} />
        )}
      </div>
    </div>
  )
}

/**
 * In the editable deck `text` includes unsaved edits, so they can be presented before they are
 * saved.
 */
function PresentButton({ document, place, text, canPresent }: DeckViewProps & { text: string }) {
  // Kept in the button, so that starting or ending a presentation does not render the deck around
  // it again.
  const [isPresenting, setIsPresenting] = useState(false)
  if (!canPresent) return null
  return (
    <>
      <PanelTool
        label="Present"
        tooltip="Present (fullscreen)"
        onClick={() => setIsPresenting(true)}
      >
        <Play />
      </PanelTool>
      {isPresenting && (
        <Presentation
          text={text}
          title={frameTitle(document)}
          place={place}
          onEnd={() => setIsPresenting(false)}
        />
      )}
    </>
  )
}
