import type { Extensions } from '@tiptap/core'
import { Placeholder, Selection } from '@tiptap/extensions'
import type { CitationSource } from '@renderer/features/markdown'
import { DialectMarks } from './blocks/dialectMarks'
import { DragHandle } from './blocks/DragHandle'
import { FarBlocks } from './blocks/FarBlocks'
import { SlashCommand } from './blocks/SlashCommand'
import { JoinLists } from './joinLists'
import { LinkAddresses } from './linkAddresses'
import { SCHEMA_EXTENSIONS } from './schemaExtensions'
import { ActiveTableCell } from './tables/ActiveTableCell'
import { AlignNewCells } from './tables/alignNewCells'

/** Those of documents, which show the sources that they cite. */
export const documentExtensions = (
  citations: () => readonly CitationSource[] = () => [],
): Extensions => [
  ...SCHEMA_EXTENSIONS,
  ActiveTableCell,
  AlignNewCells,
  Placeholder.configure({
    placeholder: ({ node }) =>
      node.type.name === 'heading' ? 'Heading' : "Type '/' for commands…",
  }),
  // Selected words stay marked while a field of the toolbar has the focus.
  Selection.configure({ className: 'markdown-doc-selection' }),
  DialectMarks.configure({ citations }),
  JoinLists,
  LinkAddresses,
  SlashCommand,
  DragHandle,
  FarBlocks,
]
