import { FRAMED_DOCUMENT_POLICY } from '@shared/framedDocumentPolicy'
import markdownScript from '@reveal/plugin/markdown.js?raw'
import revealStyles from '@reveal/reveal.css?raw'
import revealScript from '@reveal/reveal.js?raw'
import { framedPage } from '../frames/framedPage'
import { replaceImages } from './deckImages'
import { deckTokensOf, slideMarkdownOf, tokenStyleOf } from './deckFormat'
import paperScript from './deckPaper.js?raw'
import paperStyles from './deckPaper.css?raw'
import deckScript from './deckScript.js?raw'
import theme from './deckTheme.css?raw'

/** A slide of a deck; some stand below others. */
export interface SlidePlace {
  indexh: number
  indexv: number
}

const SETTINGS = {
  width: 960,
  height: 700,
  maxScale: 8,
  // In a narrow frame the framework would scroll through all slides, and leave a blank one when the frame grows.
  scrollActivationWidth: 0,
  center: false,
  hash: false,
  history: false,
  embedded: false,
  transition: 'none',
  backgroundTransition: 'none',
}

interface DeckPageOptions {
  /** Whether the program has the file of an image. */
  isOurs(source: string): boolean
  /** The slide to begin with. */
  at?: SlidePlace | undefined
  /** Escape ends it. */
  isPresentation: boolean
}

/** A deck as its frame shows it. The framework stands in the page: the frame has nowhere to load it from. */
export function buildDeckPage(content: string, { isOurs, ...options }: DeckPageOptions): string {
  const images: string[] = []
  const text = replaceImages(content, (source) => {
    if (!isOurs(source)) return undefined
    if (!images.includes(source)) images.push(source)
    return `data:,${images.indexOf(source)}`
  })
  const start = `startDeck(${json({ SETTINGS, images, ...options })})`
  return framedPage(buildPage(text, '', `${deckScript}\n${start}`))
}

/** The same deck with a slide on each page. It gets its title when it can be printed. */
export const buildDeckPaper = (
  content: string,
  title: string,
  { printsItself }: { printsItself: boolean },
): string => {
  const start = `startDeckPaper(${json({ SETTINGS, title: title.trim() || 'Slides', printsItself })})`
  const styles = `<style>${paperStyles}</style>`
  return `<!doctype html>${FRAMED_DOCUMENT_POLICY}${buildPage(content, styles, `${paperScript}\n${start}`)}`
}

/** Stands in a script, which no text of it may end. */
const json = (value: object) => JSON.stringify(value).replaceAll('<', '\\u003c')

function buildPage(content: string, styles: string, script: string): string {
  const tokens = deckTokensOf(content)
  // The framework takes blank lines at the beginning for a depth to which all others are indented.
  const slides = slideMarkdownOf(content).replace(/^(?:[^\S\n]*\n)+/, '')
  return `<meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1"><title></title>
<style>${revealStyles}</style><style>${theme}</style>${styles}${tokenStyleOf(tokens)}
<body><div class="reveal${tokens.theme === 'dark' ? ' lw-theme-dark' : ''}"><div class="slides">
<section data-markdown><textarea data-template>
${slides.replace(/<\/textarea/gi, '<\\/textarea')}</textarea></section>
</div></div>
<script>${revealScript}</script><script>${markdownScript}</script><script>${script}</script>`
}
