/*
 * Shows the open file under its header, as a preview or as its history, and sends clicks on links
 * and gallery images back to the browser. The access of the file decides what is visible: out of
 * sight, a status line appears instead of the body. A document with an editor then stays mounted,
 * hidden and inert, so that unfinished writing survives the check, while anything else is
 * unmounted.
 */
import { type MouseEvent, useEffect, useRef } from 'react'
import { parseLoomwellReferenceTarget } from '@shared/knowledge/references'
import {
  DocumentHistoryPanel,
  EntityPreview,
  hasEditor,
  useNodeTools,
} from '@renderer/features/documents'
import { keepScroll, storedScroll } from '@renderer/kit/pages/keepScroll'
import { isInSight } from '@renderer/services/loomwell/workspaceEvents'
import type { FileBrowser } from './createFileBrowser'
import { FileHeader } from './FileHeader'
import { useImageGallery } from './imageGallery'
import type { OpenFile } from './openFiles'
import { DOCUMENT_SCROLL_KEY } from './selection'

interface OpenFileViewProps {
  /** The tools of a file last as long as the page, whichever file is open. */
  file: OpenFile | null
  /** What takes its place as soon as it is read. */
  nextPath: string | null
  browser: FileBrowser
  companyWide: boolean
}

/**
 * Serves as the React key of the preview. A document keeps its view when it is read again or
 * moved, since its id stays the same; another document, or another object URL, starts a fresh
 * view.
 */
const keyOf = ({ node }: OpenFile) =>
  node.kind === 'document' ? node.document.id : node.asset.objectUrl

/** Somebody may be writing in it: it stays while nobody may see it. */
const staysWhileHidden = ({ node }: OpenFile) =>
  node.kind === 'document' && hasEditor(node.document)

/** A document or file under its head, or its history. */
export function OpenFileView({ file, nextPath, browser, companyWide }: OpenFileViewProps) {
  const isShown = file !== null && isInSight(file.access)
  // Out of sight, the tools get no node, even if an editor stays mounted below.
  const tools = useNodeTools(isShown ? file.node : null, {
    companyWide: file?.companyWide,
    accessSource: file?.accessSource,
  })
  const gallery = useImageGallery(file, nextPath)
  const { isHistoryOpen } = tools

  const body = useRef<HTMLDivElement>(null)
  const key = file && keyOf(file)
  // Another file, the history and a change of sight each swap or reveal the element that scrolls,
  // so each starts this anew. What keepScroll returns serves as the cleanup of the run before.
  useEffect(() => {
    if (!body.current || key === null || isHistoryOpen || !isShown) return
    return keepScroll(
      body.current,
      '.markdown-doc-body, .raw-source',
      storedScroll(DOCUMENT_SCROLL_KEY),
    )
  }, [key, isHistoryOpen, isShown])

  // This has to come after the hooks: React needs the same hooks in the same order on every
  // render.
  if (!file) return null

  function openWikiTarget(target: string, basePath: string, click: MouseEvent) {
    const reference = parseLoomwellReferenceTarget(target, basePath)
    if (!reference) return
    // The first candidate becomes the path to open and the rest go along as alternatives: a.md and
    // b/a.md open a.md, with b/a.md in otherPaths.
    const [path = '', ...otherPaths] = reference.lookupPaths
    void browser.open(path, { otherPaths, click, companyWide })
  }

  return (
    <>
      <FileHeader
        file={file}
        tools={tools}
        gallery={gallery}
        onOpenImage={({ path, content_type: contentType }) =>
          void browser.open(path, {
            hint: { type: 'file_asset', contentType },
            companyWide: file.companyWide,
            replace: true,
          })
        }
      />
      {!isShown && (
        <p className="file-preview-check" role="status">
          {file.access === 'denied'
            ? 'Access to this file could not be verified.'
            : 'Checking current file access…'}
        </p>
      )}
      {(isShown || staysWhileHidden(file)) && (
        <div ref={body} className="document-body" hidden={!isShown} inert={!isShown}>
          {isHistoryOpen ? (
            <DocumentHistoryPanel {...tools.historyProps} />
          ) : (
            <EntityPreview
              key={key}
              node={file.node}
              {...tools.previewProps}
              onOpenDocument={(path, click) => void browser.open(path, { click, companyWide })}
              onOpenWikiTarget={openWikiTarget}
            />
          )}
        </div>
      )}
    </>
  )
}
