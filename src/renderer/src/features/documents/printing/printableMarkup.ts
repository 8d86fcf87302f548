import { looksLikeHtmlContent } from '../documentKinds'

/**
 * A template can turn into live elements, and a page that runs no scripts reads as elements what others read
 * as the text of a noscript: both could hide what is removed here.
 */
const ACTIVE =
  'script, noscript, template, iframe, object, embed, frame, frameset, portal, base, meta[http-equiv="refresh" i]'

const ADDRESSES = ['href', 'src', 'xlink:href', 'action', 'formaction', 'poster', 'cite']
const IMAGE_DATA = /^data:image\/[a-z0-9.+-]+[;,]/
// oxlint-disable-next-line no-control-regex -- Browsers skip these characters when they read an address.
const SKIPPED_IN_ADDRESSES = /[\u0000-\u0020]+/g

function isActiveAttribute({ name, value }: Attr): boolean {
  const lowerName = name.toLowerCase()
  if (lowerName.startsWith('on') || lowerName === 'srcdoc') return true
  if (!ADDRESSES.includes(lowerName)) return false
  const address = value.replace(SKIPPED_IN_ADDRESSES, '').toLowerCase()
  if (/^(?:java|vb)script:/.test(address)) return true
  return address.startsWith('data:') && !(lowerName === 'src' && IMAGE_DATA.test(address))
}

/** Removes whatever could run, load a page or lead the printed one elsewhere. */
function sanitizePrintDocument(parsed: Document) {
  for (const element of parsed.querySelectorAll(ACTIVE)) element.remove()
  for (const element of parsed.querySelectorAll('*')) {
    for (const attribute of Array.from(element.attributes))
      if (isActiveAttribute(attribute)) element.removeAttributeNode(attribute)
  }
}

const TABLE_PARTS = 'colgroup, col, thead, tbody, tr, th, td'
/** A table is seldom deeper inside what makes it scroll. */
const MAX_WRAPPERS = 4

function removeSizes(element: Element, properties: string[], attributes: string[]) {
  if (!(element instanceof HTMLElement)) return
  for (const property of properties) element.style.removeProperty(property)
  for (const attribute of attributes) element.removeAttribute(attribute)
}

/** Lets tables take the width of the paper, whatever width they had on the screen. */
function relaxTableSizing(root: Element) {
  for (const table of root.querySelectorAll('table')) {
    for (const part of [table, ...table.querySelectorAll(TABLE_PARTS)]) {
      removeSizes(
        part,
        ['width', 'min-width', 'max-width', 'table-layout', 'white-space'],
        ['width', 'height'],
      )
    }
    let wrapper = table.parentElement
    for (let depth = 0; depth < MAX_WRAPPERS && wrapper && wrapper !== root; depth += 1) {
      removeSizes(wrapper, ['width', 'min-width', 'max-width', 'overflow', 'overflow-x'], ['width'])
      wrapper = wrapper.parentElement
    }
  }
}

/** What a stored page shows, with its own styles and nothing that could act. */
export function extractPrintableMarkup(markup: string): string {
  const parsed = new DOMParser().parseFromString(markup, 'text/html')
  sanitizePrintDocument(parsed)
  relaxTableSizing(parsed.body)
  if (!looksLikeHtmlContent(markup)) return parsed.body.innerHTML
  const styles = parsed.head.querySelectorAll('style, link[rel~="stylesheet" i]')
  return [...Array.from(styles, ({ outerHTML }) => outerHTML), parsed.body.innerHTML].join('\n')
}
