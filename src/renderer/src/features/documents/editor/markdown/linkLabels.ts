import { normalizeIdentifier } from 'micromark-util-normalize-identifier'
import type { Reading } from './readMarkdown'

/** A link that is its own label: `[plan][]`, or `[plan]` alone. */
const OWN_LABEL = /(?<![!\]\\])\[([^[\]^][^[\]]*)\](?:\[\])?(?![[(:])/g

/**
 * A text in which every link names its label apart, so that its words can change. `restore` shortens those again
 * that have kept their words.
 */
export function withLabels(source: string, { definitions }: Pick<Reading, 'definitions'>) {
  const written = new Map<string, string>()
  const text = source.replace(OWN_LABEL, (link, label: string) => {
    if (!definitions.has(normalizeIdentifier(label))) return link
    const full = `[${label}][${label}]`
    written.set(full, link)
    return full
  })
  return {
    text,
    restore(changed: string): string {
      let result = changed
      for (const [full, link] of written) result = result.replaceAll(full, link)
      return result
    },
  }
}
