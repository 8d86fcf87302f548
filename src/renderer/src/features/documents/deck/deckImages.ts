const BACKGROUND = /(\bdata-background-image\s*=\s*)(["'])(.*?)\2/gi
/** None reaches over the next one, or a deck full of beginnings would be read over and over. */
const ELEMENT = /<img\b(?:(?!<img\b)[^>])*>/gi
const SOURCE = /(\bsrc\s*=\s*)(["'])(.*?)\2/i
/** An address with blanks stands between angle brackets. */
const MARKDOWN = /(!\[(?:(?!!\[)[^\]])*\]\(\s*)(?:<([^<>\n]+)>|([^\s)]+))/g

/** Puts an address in place of each image that a deck names; what has none stays as it was written. */
export function replaceImages(
  markdown: string,
  addressOf: (source: string) => string | undefined,
): string {
  const replaceValue = (all: string, name: string, quote: string, source: string) => {
    const address = source && addressOf(source)
    return address ? `${name}${quote}${address}${quote}` : all
  }
  return markdown
    .replace(BACKGROUND, replaceValue)
    .replace(ELEMENT, (element) => element.replace(SOURCE, replaceValue))
    .replace(MARKDOWN, (all, before: string, bracketed?: string, plain?: string) => {
      const address = addressOf(bracketed ?? plain ?? '')
      return address ? before + address : all
    })
}

/** Each image that a deck names, once. */
export function imageSourcesIn(markdown: string): string[] {
  const sources = new Set<string>()
  replaceImages(markdown, (source) => void sources.add(source))
  return [...sources]
}
