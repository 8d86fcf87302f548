import { Check, Pencil } from 'lucide-react'
import { type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { isTangled } from '@renderer/features/markdown'
import { classNames } from '@renderer/kit/controls/classNames'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import { until } from '@renderer/kit/lib/until'
import { lazyPage } from '@renderer/services/workspace/lazyPage'
import { isInSight } from '@renderer/services/loomwell/workspaceEvents'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { DocumentConflicts } from '../conflicts/DocumentConflicts'
import { markdownText } from '../saving/documentFormat'
import type { SaveSession } from '../saving/saveSessionTypes'
import { saveSessionsOf, useSaveSession } from '../saving/saveSessions'
import { TextSource } from '../source/TextSource'
import { AccessStatus } from '../toolbar/AccessStatus'
import { DocumentError } from '../toolbar/DocumentError'
import { DocumentToolbar } from '../toolbar/DocumentToolbar'
import { ReadOnlyStatus } from '../toolbar/ReadOnlyStatus'
import { SaveIndicator } from '../toolbar/SaveIndicator'
import { ReadView } from './ReadView'
import './MarkdownDocumentView.css'

const EditorSurface = lazyPage(async () => (await import('../editor')).EditorSurface)

export interface MarkdownDocumentViewProps {
  document: LoomwellDocument
  /** The person's effective right; nobody writes in a document that the search of the whole company shows. */
  canEdit: boolean
  citationConversationId?: string
  /** Where the tools stand; without it they head the view. */
  toolbarHost?: HTMLElement | null
  onOpenWikiTarget?: (target: string, documentPath: string, event: MouseEvent) => void
}

/** A Markdown document, to read and to edit. */
export function MarkdownDocumentView(props: MarkdownDocumentViewProps) {
  const connection = useConnection()
  if (connection)
    return <ConnectedView {...props} connection={connection} key={props.document.id} />
  return (
    <div className="markdown-doc-view">
      <DocumentToolbar host={props.toolbarHost}>
        <EditButton disabled="Sign in to edit." />
      </DocumentToolbar>
      <div className="markdown-doc-body">
        <ReadView {...props} content={props.document.content} />
      </div>
    </div>
  )
}

function ConnectedView({
  connection,
  ...props
}: MarkdownDocumentViewProps & { connection: Connection }) {
  const { document, canEdit, toolbarHost } = props
  const session = useSaveSession(connection, document, markdownText)
  const state = useStore(session.store)
  const { access, resolve } = state
  useEffect(() => session.setCanEdit(canEdit), [session, canEdit])
  const body = useRef<HTMLDivElement>(null)
  const uploads = useUploads()
  useReadingFocus(body)
  const { isEditing, isPlain, hasEdited, startEditing, stopEditing } = useEditing(
    session,
    canEdit,
    body,
    uploads.finished,
  )
  const [imageError, setImageError] = useState('')

  /** Whoever comes back to what they have written sees it, also before it is stored. */
  const readText = () =>
    (canEdit ? saveSessionsOf(connection).newest(document, markdownText) : state.stored).content

  // Until access is verified, the editor waits out of sight with its caret.
  const isHidden = access === 'hidden' && isEditing
  if (!isInSight(access) && !isHidden) return <AccessStatus access={access} />

  return (
    <div className="markdown-doc-view">
      {isHidden && <AccessStatus access={access} />}
      <DocumentToolbar host={toolbarHost}>
        {!canEdit && <ReadOnlyStatus isKept={state.isDirty} />}
        {canEdit && (isEditing || state.isDirty) && (
          <SaveIndicator session={session} isUploading={uploads.areUnderWay} />
        )}
        {canEdit && (
          <EditButton isEditing={isEditing} onClick={isEditing ? stopEditing : startEditing} />
        )}
      </DocumentToolbar>
      {canEdit && <DocumentConflicts session={session} />}
      <DocumentError text={imageError} onDismiss={() => setImageError('')} />
      <div
        ref={body}
        // Without links it has nothing else that a key could reach to scroll it.
        tabIndex={isEditing ? -1 : 0}
        role={isEditing ? undefined : 'document'}
        aria-label={isEditing ? undefined : 'Document text'}
        className={classNames('markdown-doc-body', resolve && 'markdown-doc-body--parked')}
        hidden={isHidden}
        inert={resolve !== null || isHidden}
      >
        {isEditing && isPlain && <TextSource session={session} label="Markdown source" />}
        {isEditing && !isPlain && (
          <EditorSurface
            connection={connection}
            session={session}
            documentPath={state.path}
            companyWide={document.companyWide ?? false}
            isOutOfSight={isHidden}
            onImageError={setImageError}
            onUpload={uploads.follow}
          />
        )}
        {!isEditing && <ReadView {...props} content={readText()} isWholeAtOnce={hasEdited} />}
      </div>
    </div>
  )
}

/** Whoever came to the panel around a document reads on with the keys. */
function useReadingFocus(body: React.RefObject<HTMLElement | null>) {
  useEffect(() => {
    const panel = document.activeElement?.closest('aside')
    if (panel === document.activeElement && panel?.contains(body.current)) body.current?.focus()
  }, [body])
}

async function prepareEditor(text: string, signal: AbortSignal) {
  await EditorSurface.preload()
  const { readAhead } = await import('../editor')
  readAhead(text, signal)
}

/** Images on their way into the text. */
function useUploads() {
  const [count, setCount] = useState(0)
  const all = useRef<Promise<unknown>>(Promise.resolve())
  const follow = (upload: Promise<void>) => {
    all.current = Promise.allSettled([all.current, upload])
    setCount((before) => before + 1)
    void upload.finally(() => setCount((before) => before - 1))
  }
  return { areUnderWay: count > 0, follow, finished: () => all.current }
}

/** Editing begins once the editor is there, and ends when all text is stored. */
function useEditing(
  session: SaveSession,
  canEdit: boolean,
  body: React.RefObject<HTMLElement | null>,
  uploadsFinished: () => Promise<unknown>,
) {
  const [isEditing, setIsEditing] = useState(false)
  const [hasEdited, setHasEdited] = useState(false)
  /** Decided when editing begins: nobody's field changes while they write in it. */
  const [isPlain, setIsPlain] = useState(false)
  if (isEditing && !canEdit) setIsEditing(false)
  const scrollTop = useRef(0)

  const stored = useStore(session.store, ({ stored }) => stored.content)
  useEffect(() => {
    if (!canEdit || isEditing) return
    // The editor is at hand when somebody wants to write, and has read the text.
    const reading = new AbortController()
    const timer = setTimeout(() => {
      prepareEditor(session.text(), reading.signal).catch(() => {
        // Whoever wants to write is told.
      })
    }, 1000)
    return () => {
      clearTimeout(timer)
      reading.abort()
    }
  }, [canEdit, isEditing, session, stored])

  // Reading and editing share every measure: the lines stay where they are.
  useLayoutEffect(() => {
    // A document that has just been opened stands at its top: asking for that would lay it out once more.
    if (hasEdited) body.current?.scrollTo({ top: scrollTop.current })
  }, [body, isEditing, hasEdited])

  const switchTo = (editing: boolean) => {
    scrollTop.current = body.current?.scrollTop ?? 0
    setIsPlain(isTangled(session.text()))
    setIsEditing(editing)
    setHasEdited(true)
  }
  return {
    isEditing,
    isPlain,
    hasEdited,
    async startEditing() {
      // Without it, the page says what is missing, and tries again.
      await EditorSurface.preload().catch(() => {})
      switchTo(true)
    },
    async stopEditing() {
      await uploadsFinished()
      await until(session.store, ({ access }) => access !== 'pending')
      if (await session.save()) switchTo(false)
    },
  }
}

/** One button for both ways, so that it keeps the focus. */
function EditButton({
  isEditing = false,
  title = isEditing ? 'Done editing' : 'Edit this document',
  ...button
}: {
  isEditing?: boolean
  title?: string
  disabled?: string
  onClick?: () => void
}) {
  return (
    <Tooltip text={title}>
      <IconButton
        variant="borderless"
        size="sm"
        className={isEditing ? 'markdown-doc-done' : undefined}
        aria-label={isEditing ? title : 'Edit'}
        {...button}
      >
        {isEditing ? <Check /> : <Pencil />}
      </IconButton>
    </Tooltip>
  )
}
