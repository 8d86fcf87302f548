import { defaultSchema, sanitize, type Schema } from 'hast-util-sanitize'
import { toHast } from 'mdast-util-to-hast'
import { useMemo } from 'react'
import { NO_DEFINITIONS } from './definitions'
import { toElements } from './elements'
import { isTangled } from './isTangled'
import { PlainLink } from './MarkdownLink'
import { markdownTree } from './markdownTree'
import { PlainText } from './PlainText'
import { readHtml } from './readHtml'
import './MarkdownMessage.css'

const PICTURES = ['img', 'picture', 'source']
/** `PlainLink` looks at the addresses of links, in either letter case. */
const { href: _, ...protocols } = defaultSchema.protocols ?? {}
const SCHEMA: Schema = {
  ...defaultSchema,
  protocols,
  tagNames: defaultSchema.tagNames?.filter((name) => !PICTURES.includes(name)),
}

/**
 * Draws a text that somebody outside the deployment has written. It loads nothing, so that nobody learns who reads
 * it, and it knows no links of the workspace.
 */
export function ForeignMarkdown({ text }: { text: string }) {
  const tree = useMemo(() => {
    if (isTangled(text)) return null
    const html = toHast(markdownTree(text, NO_DEFINITIONS), { allowDangerousHtml: true })
    return sanitize(readHtml(html), SCHEMA)
  }, [text])
  if (!tree) return <PlainText text={text} />
  return (
    <div className="message-content">
      {tree.type === 'root' && toElements(tree, { a: PlainLink })}
    </div>
  )
}
