import { useEffect, useRef, useState } from 'react'
import {
  type ClassificationProjection,
  createClassificationClient,
} from '@renderer/services/loomwell/classification'
import { tellNotSaved } from '@renderer/services/loomwell/assets/tellNotSaved'
import { createHistoryClient } from '@renderer/services/loomwell/history/historyClient'
import { createDocumentAccessClient } from '@renderer/services/loomwell/knowledge/documentAccess'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import type { ReadContext } from '@renderer/services/loomwell/readContext'
import { isFinalFailure } from '@renderer/services/reading/readUntilAnswered'
import { useConnection } from '@renderer/services/session/connection'
import { useResource } from '@renderer/services/reading/useResource'
import { showDocumentAccess } from '../access/openedAccess'
import { documentViewer, isSlideDocument } from '../documentKinds'
import { downloadDocumentFile } from '../download/downloadDocument'
import { saveAsset } from '../download/saveAsset'
import type { PrintAction } from '../preview/EntityPreview'
import type { PreviewNode } from '../preview/previewNode'
import { documentName } from '../reader/documentReaderTypes'
import { markdownText, pageText } from '../saving/documentFormat'
import { saveSessionsOf } from '../saving/saveSessions'

interface NodeToolsOptions extends ReadContext {
  /** Of a file; a document says it itself. */
  accessSource?: string
  /** What the host calls the node. */
  title?: string
}

function pathOf(node: PreviewNode | null): string | null {
  if (!node) return null
  if (node.kind === 'document') return node.document.path
  return node.kind === 'folder' ? node.path : node.asset.path
}

const WRITING: readonly (string | null | undefined)[] = ['edit', 'full_control']

/**
 * What people can do with the node on screen, for every place that shows one: a head with tools above the
 * viewer, or the history in its place. All of it belongs to this node and never to the one before.
 */
export function useNodeTools(node: PreviewNode | null, options: NodeToolsOptions = {}) {
  const { citationConversationId, title } = options
  const connection = useConnection()
  const path = pathOf(node)
  const document = node?.kind === 'document' ? node.document : undefined
  const asset = node && 'asset' in node ? node.asset : undefined
  const companyWide = options.companyWide || document?.companyWide
  const accessSource = document?.accessSource ?? options.accessSource
  /** Only the search of the whole company shows it: people may read it, and that is all. */
  const isForeign = accessSource === 'company_wide'
  const isOwn = !isForeign && (!companyWide || accessSource === 'ordinary')
  const context = { companyWide, citationConversationId }

  const transport = connection && path ? connection.transport : null
  const canHaveHistory = !document || !isSlideDocument(document)
  const history = useResource(
    transport && path && canHaveHistory
      ? () => createHistoryClient(transport).fetchDocumentHistory(path, context)
      : null,
    { key: `${path} ${companyWide} ${citationConversationId}` },
  )
  const permissions = useResource(
    transport && path && isOwn && (document || asset)
      ? () => createDocumentAccessClient(transport).getDocumentPermissions(path)
      : null,
    { key: path },
  )
  const assetClassification = useResource(
    transport && path && isOwn && asset
      ? () => createClassificationClient(transport).getKnowledgeClassification(path)
      : null,
    { key: path },
  )
  /** Somebody who may no longer read the rules has lost what these allowed. */
  const rules = isFinalFailure(permissions.error) ? null : permissions.data
  const level = rules?.effectiveLevel

  const [historyPath, setHistoryPath] = useState<string | null>(null)
  const isHistoryOpen = path !== null && historyPath === path
  // Whoever comes back to a node wants to see it, not what was open over it.
  if (historyPath !== null && !isHistoryOpen) setHistoryPath(null)
  const moreOptionsRef = useRef<HTMLButtonElement>(null)
  const { refresh: refreshPermissions } = permissions
  useEffect(() => {
    if (!connection) return
    const { events, session } = connection
    return events.accessChanges.countFor(session).subscribe(refreshPermissions)
  }, [connection, refreshPermissions])
  const { refresh: refreshHistory } = history
  /** It begins with the next change. */
  const isWithoutHistory = history.data?.length === 0
  useEffect(() => {
    if (!connection || !(isHistoryOpen || isWithoutHistory)) return
    const { events } = connection
    const onChange = (changed: { path: string }) => changed.path === path && refreshHistory()
    const ends = [events.onKnowledgeEvent(onChange), events.onKnowledgeGap(refreshHistory)]
    if (isHistoryOpen) void refreshHistory()
    return () => ends.forEach((end) => end())
  }, [connection, isHistoryOpen, isWithoutHistory, path, refreshHistory])

  function closeHistory() {
    if (!isHistoryOpen) return
    setHistoryPath(null)
    moreOptionsRef.current?.focus()
  }

  const [toolbarHost, setToolbarHost] = useState<HTMLElement | null>(null)
  const printRef = useRef<PrintAction>(null)
  const printHistoryRef = useRef<PrintAction>(null)

  async function download() {
    if (!connection) return
    const { transport } = connection
    if (document) {
      const format = documentViewer(document) === 'markdown' ? markdownText : pageText
      const newest = saveSessionsOf(connection).newest(document, format)
      return downloadDocumentFile(transport, newest, title)
    }
    if (asset) await saveAsset(transport, asset, context).catch(tellNotSaved)
  }

  return {
    canShowAccess: rules !== null,
    /** Shows who may open and change the node, once its rules are read. */
    openAccess() {
      if (!connection || !path || !rules) return
      const name = documentName({ document, path, title })
      const onChanged = () => void refreshPermissions()
      showDocumentAccess({ connection, path, title: name, rules, onChanged })
    },
    /** Null where nobody is told how widely the node may be known. */
    classification: isForeign
      ? null
      : document
        ? documentClassificationProjection(document)
        : assetClassification.data,
    /** Reads anew what a change of the classification has changed here. */
    reloadClassification() {
      void assetClassification.refresh()
      void refreshHistory()
    },

    hasHistory: Boolean(history.data?.length),
    isHistoryOpen,
    openHistory: () => setHistoryPath(path),
    closeHistory,
    /** For the button behind which the history is found; closing the history gives the focus back to it. */
    moreOptionsRef,

    canPrint: document !== undefined,
    /** Prints what is on screen: the document, or what its history shows. */
    print: () => void (isHistoryOpen ? printHistoryRef : printRef).current?.(),
    /** The browser's viewer has a button of its own. */
    canDownload: document !== undefined || (asset !== undefined && !asset.viewerUrl),
    download: () => void download(),

    /** For the element of the head in which the viewer puts its own tools. */
    setToolbarHost,
    previewProps: {
      companyWide,
      citationConversationId,
      permissionLevel: isForeign ? ('read_only' as const) : (level ?? undefined),
      toolbarHost,
      printRef,
    },
    historyProps: {
      path: path ?? '',
      history,
      document,
      context,
      canRestore: document !== undefined && !isForeign && WRITING.includes(level),
      isFilePointer: asset !== undefined,
      printRef: printHistoryRef,
      onRestored: closeHistory,
      onClose: closeHistory,
    },
  }
}

export type NodeTools = ReturnType<typeof useNodeTools>

/** How widely a document may be known, as its own record says; null when it says nothing of it. */
function documentClassificationProjection(
  document: LoomwellDocument,
): ClassificationProjection | null {
  const { id, path, classification, classificationSource, inheritedFromPath, canEdit } = document
  if (classification === undefined) return null
  return {
    nodeId: id,
    path,
    kind: 'document',
    classification,
    classificationSource: classificationSource ?? 'direct',
    inheritedFromPath,
    canEdit: canEdit ?? false,
  }
}
