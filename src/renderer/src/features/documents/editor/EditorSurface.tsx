import { EditorContent } from '@tiptap/react'
import { useLayoutEffect, useMemo, useState } from 'react'
import { type CitationSource, documentReferenceCitations } from '@renderer/features/markdown'
import { classNames } from '@renderer/kit/controls/classNames'
import { isInSight } from '@renderer/services/loomwell/workspaceEvents'
import type { Connection } from '@renderer/services/session/connection'
import type { SaveSession } from '../saving/saveSessionTypes'
import { createDocumentEditor, type DocumentEditor } from './createDocumentEditor'
import { EditedDocument } from './editedDocument'
import { documentExtensions } from './editorExtensions'
import { EditorToolbar } from './toolbar/EditorToolbar'
import { SelectionToolbar } from './toolbar/SelectionToolbar'
import { useImageDrop } from './useImageDrop'
import './EditorSurface.css'

export interface EditorSurfaceProps {
  connection: Connection
  session: SaveSession
  documentPath: string
  companyWide: boolean
  /** Nobody can write for a moment. */
  isOutOfSight?: boolean
  /** Empty when other images are dropped. */
  onImageError: (message: string) => void
  /** Told of images that are stored, until each of them stands in the text. */
  onUpload: (upload: Promise<void>) => void
}

/** Where people wrote last: they go on there when the editor comes back. */
const carets = new WeakMap<SaveSession, number>()

/** What the stored document cites, read again only when it changes. */
function citationsOf({ store }: SaveSession): () => readonly CitationSource[] {
  let read = ''
  let citations: readonly CitationSource[] = []
  return () => {
    const { content } = store.getState().stored
    if (content !== read) citations = documentReferenceCitations(content)
    read = content
    return citations
  }
}

/** A document as rich text. What is edited goes to its save session. */
export function EditorSurface(props: EditorSurfaceProps) {
  const { session } = props
  const [editor, setEditor] = useState<DocumentEditor | null>(null)

  // Before the next frame, so that the page never stands empty.
  useLayoutEffect(() => {
    const created = createDocumentEditor({
      text: session.text(),
      extensions: documentExtensions(citationsOf(session)),
      onChange: () => session.edit(created.text),
    })
    const detach = session.attach(created)
    // oxlint-disable-next-line react/set-state-in-effect -- The editor lives outside of React.
    setEditor(created)
    return () => {
      const { doc, selection } = created.editor.state
      // Before its start, an editor is empty.
      if (doc.textContent) carets.set(session, selection.head)
      detach()
      created.destroy()
    }
  }, [session])

  return editor && <ReadySurface {...props} documentEditor={editor} />
}

function ReadySurface({
  connection,
  session,
  documentPath,
  companyWide,
  isOutOfSight = false,
  onImageError,
  onUpload,
  documentEditor,
}: EditorSurfaceProps & { documentEditor: DocumentEditor }) {
  const { editor } = documentEditor
  const { isDragActive, handlers } = useImageDrop({
    connection,
    editor,
    documentPath: () => session.store.getState().path,
    canWrite() {
      const { access, canEdit } = session.store.getState()
      return isInSight(access) && canEdit
    },
    onInserted: () => session.insertImages(documentEditor.text()),
    onError: onImageError,
    onUpload,
  })
  useLayoutEffect(() => {
    documentEditor.start(carets.get(session))
    documentEditor.editor.view.focus()
  }, [documentEditor, session])
  // Puts the caret back where the person was writing, unless the focus has moved elsewhere.
  useLayoutEffect(() => {
    const isFocusLost = document.activeElement === document.body
    if (!isOutOfSight && isFocusLost) documentEditor.editor.view.focus()
  }, [documentEditor, isOutOfSight])
  const edited = useMemo(() => ({ path: documentPath, companyWide }), [documentPath, companyWide])

  return (
    <EditedDocument value={edited}>
      <div
        className={classNames(
          'markdown-doc-editor-dropzone',
          isDragActive && 'markdown-doc-editor-dropzone--active',
        )}
        {...handlers}
      >
        <EditorToolbar editor={editor} />
        <EditorContent editor={editor} className="markdown-doc-editor document-text" />
        <SelectionToolbar editor={editor} />
      </div>
    </EditedDocument>
  )
}
