import type { Extensions } from '@tiptap/core'
import { Placeholder } from '@tiptap/extensions'
import { DialectMarks } from './blocks/dialectMarks'
import { DragHandle } from './blocks/DragHandle'
import { SlashCommand } from './blocks/SlashCommand'
import { JoinLists } from './joinLists'
import { SCHEMA_EXTENSIONS } from './schemaExtensions'
import { ActiveTableCell } from './tables/ActiveTableCell'

export const EDITOR_EXTENSIONS: Extensions = [
  ...SCHEMA_EXTENSIONS,
  ActiveTableCell,
  Placeholder.configure({
    placeholder: ({ node }) =>
      node.type.name === 'heading' ? 'Heading' : "Type '/' for commands…",
  }),
  DialectMarks,
  JoinLists,
  SlashCommand,
  DragHandle,
]
