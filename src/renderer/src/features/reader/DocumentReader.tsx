/*
 * Draws the frame of the reader: a head with the title, a way back and the fullscreen tool, and
 * below it a waiting card, a note that nothing was found, or the open node, as the status says.
 * The head stays the same through all of these. Two empty elements in it are kept as state and
 * handed to the node, which fills them with its own tools. Covering the page is state of this
 * component, and it is mirrored on the root element of the page while it lasts.
 */
import { ArrowLeft, File, FileText, FileX, Folder, Image, Maximize2, Minimize2 } from 'lucide-react'
import { type MouseEvent, useLayoutEffect, useRef, useState } from 'react'
import {
  documentName,
  type DocumentReaderState,
  openDocumentInWindowOnModifierClick,
  useDocumentReader,
} from '@renderer/features/documents'
import { classNames } from '@renderer/kit/controls/classNames'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
import { PanelHeader } from '@renderer/kit/controls/PanelHeader'
import { PanelTool } from '@renderer/kit/controls/PanelTool'
import { usePageEscape } from '@renderer/kit/controls/usePageEscape'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import { lazyPage } from '@renderer/services/workspace/lazyPage'
import './DocumentReader.css'

/**
 * The dynamic import keeps the open node out of the static imports of the frame, so the head and
 * the waiting card do not depend on it being loaded.
 */
const OpenNode = lazyPage(async () => (await import('./OpenNode')).OpenNode)

interface DocumentReaderProps extends DocumentReaderState {
  /** Alone in its window; else beside a page, which it can cover. */
  isWindow?: boolean
}

/**
 * Tells the frame that the page is covered. Looking for the cover with `:has()` would search all of a long
 * conversation with each key.
 */
function usePageCover(coversPage: boolean) {
  // A layout effect runs before the browser paints, so the frame and the cover change together.
  // The cleanup also runs when a reader that covers the page is unmounted; otherwise the mark
  // would stay behind.
  useLayoutEffect(() => {
    if (!coversPage) return
    const { dataset } = document.documentElement
    dataset.pageCovered = ''
    return () => {
      delete dataset.pageCovered
    }
  }, [coversPage])
}

/** Somebody edits in it, or looks for something: Escape is not for the reader then. */
const STAYS_OPEN = '.reader-content :is([contenteditable="true"], textarea, [role="search"])'

/** What is open, with everything that can be done with it. */
export function DocumentReader({ isWindow = false, ...reader }: DocumentReaderProps) {
  const { goBackDocumentReader, openDocumentWindow, resetDocumentReader } = useDocumentReader()
  const [coversPage, setCoversPage] = useState(false)
  /** Where the open node puts its tools: the head is there before they are. */
  const [about, setAbout] = useState<HTMLElement | null>(null)
  // The setters serve as refs: React calls them with the element once it is mounted, and the new
  // state renders the node again with a place for its tools. A plain ref would not cause that
  // render.
  const [actions, setActions] = useState<HTMLElement | null>(null)
  usePageCover(coversPage)
  const root = useRef<HTMLDivElement>(null)
  usePageEscape(() => {
    if (isWindow || root.current?.querySelector(STAYS_OPEN)) return
    // Escape goes one step at a time: the first leaves fullscreen, the next one resets the reader.
    if (coversPage) setCoversPage(false)
    else resetDocumentReader()
  })
  // Inside this component `document` is the open document and hides the global one, which
  // `usePageCover` uses outside it.
  const { document, path, companyWide } = reader
  const canGoBack = (reader.history ?? []).length > 0
  // The button is also there without a document while the page is covered, so that there is a way
  // out of fullscreen.
  const fullscreen = coversPage ? 'Exit fullscreen' : 'Fullscreen'

  function toggleFullscreen(event: MouseEvent) {
    // Only a document that is not company-wide passes its path on to a window. For anything else a
    // click with a modifier key just toggles fullscreen, like a plain one.
    const own = companyWide || document?.companyWide ? undefined : document?.path
    if (own && openDocumentInWindowOnModifierClick(event, own, openDocumentWindow)) return
    setCoversPage(!coversPage)
  }

  return (
    <div
      ref={root}
      className={classNames(
        'reader',
        !isWindow && 'reader--panel',
        coversPage && 'reader--fullscreen',
      )}
    >
      <PanelHeader
        className="reader-head"
        start={
          canGoBack ? (
            <PanelTool label="Back" onClick={goBackDocumentReader}>
              <ArrowLeft />
            </PanelTool>
          ) : (
            <ReaderIcon {...reader} />
          )
        }
        titleTooltip={path ?? undefined}
        title={
          <>
            <span className="visually-hidden">{`${kindName(reader)} `}</span>
            {documentName(reader) || kindName(reader)}
          </>
        }
      >
        <div ref={setAbout} className="reader-about" />
        {!isWindow && (document || coversPage) && (
          <PanelTool label={fullscreen} onClick={toggleFullscreen}>
            {coversPage ? <Minimize2 /> : <Maximize2 />}
          </PanelTool>
        )}
        <div ref={setActions} className="reader-actions" />
      </PanelHeader>
      {reader.status === 'loading' && <WaitingCard>Loading document...</WaitingCard>}
      {reader.status === 'error' && <NotFound />}
      {reader.status === 'ready' && (
        <OpenNode reader={reader} about={about} actions={actions} isWide={isWindow || coversPage} />
      )}
    </div>
  )
}

type ShownKind = Pick<DocumentReaderState, 'view' | 'contentType'>

/**
 * Any other view counts as a source. The word is read out before the title, and stands in for it
 * when the document has no name.
 */
const kindName = ({ view }: ShownKind) =>
  view === 'folder' ? 'Folder' : view === 'asset' ? 'File' : 'Source'

/**
 * An asset of type "image/png" gets the picture icon; one without a content type gets the plain
 * file.
 */
function ReaderIcon({ view, contentType }: ShownKind) {
  if (view === 'folder') return <Folder />
  if (view === 'asset') return contentType?.startsWith('image/') ? <Image /> : <File />
  return <FileText />
}

const NotFound = () => (
  <EmptyNote icon={<FileX aria-hidden="true" />} title={<b>Document not found</b>} role="alert">
    <p>We couldn’t open this file. It may have been moved or isn’t available yet.</p>
  </EmptyNote>
)
