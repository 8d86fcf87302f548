import { Placeholder } from '@tiptap/extensions'
import { createDocumentEditor, type DocumentEditor } from './createDocumentEditor'
import { JoinLists } from './joinLists'
import { LinkAddresses } from './linkAddresses'
import { TEXT_FIELD_SCHEMA_EXTENSIONS } from './schemaExtensions'
import './EditorSurface.css'

export interface TextEditorOptions {
  text: string
  label: string
  placeholder: string
  onChange: () => void
}

/** A field for rich text that is no document: without its commands and handles. */
export function createTextEditor({ placeholder, ...options }: TextEditorOptions): DocumentEditor {
  const extensions = [
    ...TEXT_FIELD_SCHEMA_EXTENSIONS,
    JoinLists,
    LinkAddresses,
    Placeholder.configure({ placeholder }),
  ]
  const created = createDocumentEditor({ ...options, extensions })
  created.start()
  return created
}
