import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { dropPoint } from '@tiptap/pm/transform'
import { type DragEvent, useEffect, useRef } from 'react'
import { uniqueId } from '@shared/ids/uniqueId'
import { hasFileDragData, useFileDrop } from '@renderer/kit/controls/useFileDrop'
import {
  createKnowledgeClient,
  type KnowledgeClient,
} from '@renderer/services/loomwell/knowledge/knowledgeClient'
import {
  inferDocumentImageContentType,
  isDroppableDocumentImage,
} from '@renderer/services/loomwell/uploads/documentImages'
import {
  describeDocumentImageUploadError,
  describeOversizedFile,
} from '@renderer/services/loomwell/uploads/uploadErrors'
import type { Connection } from '@renderer/services/session/connection'

export interface ImageDropOptions {
  connection: Connection
  editor: Editor
  /** Read for each image: the document may have been moved. */
  documentPath: () => string
  /** Nothing is uploaded or inserted while this person may not write. */
  canWrite: () => boolean
  onInserted: () => void
  /** Called with an empty text when a new drop begins. */
  onError: (message: string) => void
  /** Ends when the images are in the text, or refused. */
  onUpload: (upload: Promise<void>) => void
}

type Capturing<Handlers> = {
  [Name in keyof Handlers & string as `${Name}Capture`]: Handlers[Name]
}

/** Stores dropped images with the document, and shows each where it was dropped. */
export function useImageDrop(options: ImageDropOptions) {
  const { editor } = options
  const life = useRef(new AbortController())
  useEffect(() => {
    const current = (life.current = new AbortController())
    return () => current.abort()
  }, [editor])

  const { isDragActive, dropHandlers } = useFileDrop((event) => {
    const images = Array.from(event.dataTransfer.files).filter(isDroppableDocumentImage)
    const place = editor.view.posAtCoords({ left: event.clientX, top: event.clientY })
    const position = place?.pos ?? editor.state.selection.from
    if (images.length > 0 && options.canWrite()) {
      const { signal } = life.current
      options.onUpload(insertImages(images, position, { ...options, signal }))
    }
  })

  /** The text never hears of files, and this never of blocks and words that are moved within it. */
  const takeFiles = (handle: (event: DragEvent) => void) => (event: DragEvent) => {
    if (editor.view.dragging || !hasFileDragData(event)) return
    event.stopPropagation()
    handle(event)
  }
  const handlers: Capturing<typeof dropHandlers> = {
    onDragEnterCapture: takeFiles(dropHandlers.onDragEnter),
    onDragLeaveCapture: takeFiles(dropHandlers.onDragLeave),
    onDragOverCapture: takeFiles(dropHandlers.onDragOver),
    onDropCapture: takeFiles(dropHandlers.onDrop),
  }
  return { isDragActive, handlers }
}

async function insertImages(
  files: readonly File[],
  position: number,
  {
    connection,
    editor,
    documentPath,
    canWrite,
    onInserted,
    onError,
    signal,
  }: ImageDropOptions & { signal: AbortSignal },
) {
  const client = createKnowledgeClient(connection.transport)
  // The text may be edited while an image is on its way.
  const follow = ({ transaction }: { transaction: Transaction }) => {
    position = transaction.mapping.map(position)
  }
  editor.on('transaction', follow)
  let hasInserted = false
  onError('')
  for (const file of files) {
    try {
      const image = await upload(client, documentPath(), file)
      if (signal.aborted) return
      if (!canWrite()) continue
      position = insertBlock(editor, position, editor.schema.node('image', image))
      hasInserted = true
    } catch (failure) {
      if (signal.aborted) return
      const reason = describeOversizedFile(file) ?? describeDocumentImageUploadError(failure)
      onError(`${file.name}: ${reason}`)
    }
  }
  editor.off('transaction', follow)
  if (hasInserted) onInserted()
}

async function upload(client: KnowledgeClient, documentPath: string, file: File) {
  if (describeOversizedFile(file)) throw new RangeError('The file is too large.')
  const payload = {
    name: file.name,
    contentType: file.type || inferDocumentImageContentType(file.name),
    bytes: new Uint8Array(await file.arrayBuffer()),
  }
  const { asset_id, name } = await client.uploadDocumentImage(documentPath, payload, uniqueId())
  return { src: `loomwell-image:${asset_id}`, alt: name }
}

/** Inserts it between two blocks rather than in the middle of a line. Returns where the next one goes. */
function insertBlock(editor: Editor, position: number, block: Node): number {
  const { doc, tr } = editor.state
  const slice = doc.type.create(null, block).slice(0)
  const place = dropPoint(doc, position, slice) ?? position
  editor.view.dispatch(tr.insert(place, block).scrollIntoView())
  editor.view.focus()
  return place + block.nodeSize
}
