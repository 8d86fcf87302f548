import { localValues } from '@renderer/kit/lib/storedValues'

const KEY = 'loomwell.copiedMarkdown'

/** Tells texts apart without keeping them. The clipboard of some systems writes line ends in its own way. */
function fingerprint(text: string): string {
  const plain = text.replace(/\r\n?/g, '\n')
  let hash = 0x811c9dc5
  for (let at = 0; at < plain.length; at += 1)
    hash = Math.imul(hash ^ plain.charCodeAt(at), 0x01000193) >>> 0
  return `${plain.length}:${hash}`
}

/** To be called with what is copied as Markdown. On the clipboard it looks like any other text. */
export function rememberCopied(markdown: string): string {
  localValues.writeText(KEY, fingerprint(markdown))
  return markdown
}

/** Whether a text from the clipboard was copied as Markdown last, in any window of the program. */
export const isCopiedMarkdown = (text: string): boolean =>
  text !== '' && localValues.readText(KEY) === fingerprint(text)
