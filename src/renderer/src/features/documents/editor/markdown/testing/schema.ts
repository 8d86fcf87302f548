import { getSchema } from '@tiptap/core'
import { SCHEMA_EXTENSIONS } from '../../schemaExtensions'
import { type Reading, readMarkdown } from '../readMarkdown'

export const schema = getSchema(SCHEMA_EXTENSIONS)

const documentOf = ({ blocks }: Reading) =>
  schema.node(
    'doc',
    null,
    blocks.map(({ node }) => node),
  )

export function open(text: string) {
  const reading = readMarkdown(text, schema)
  return { reading, document: documentOf(reading) }
}
