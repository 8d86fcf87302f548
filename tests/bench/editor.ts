import { buildPageScript, openBrowser } from './pageScript'

/** Each in ms. */
export interface EditorFigures {
  /** Until a document of 200 KB can be edited, once its editor is loaded and has read the text. */
  opening: number
  /** The same for somebody who was quicker. */
  openingAtOnce: number
  /** What a key costs there. */
  key: number
  /** What it takes to write the text out after one. */
  writing: number
}

const ROUNDS = 5

export async function measureEditor(): Promise<EditorFigures> {
  const script = await buildPageScript('./documents/page.tsx')
  const browser = await openBrowser()
  try {
    const page = await browser.newPage()
    await page.addScriptTag({ content: script })
    const measure = (isReadAhead: boolean) =>
      page.evaluate<Omit<EditorFigures, 'openingAtOnce'>>(`measureEditing(200, ${isReadAhead})`)
    const rounds: EditorFigures[] = []
    while (rounds.length < ROUNDS) {
      const { opening: openingAtOnce } = await measure(false)
      rounds.push({ ...(await measure(true)), openingAtOnce })
    }
    // A busy machine only adds.
    const best = (name: keyof EditorFigures) => Math.min(...rounds.map((round) => round[name]))
    return {
      opening: best('opening'),
      openingAtOnce: best('openingAtOnce'),
      key: best('key'),
      writing: best('writing'),
    }
  } finally {
    await browser.close()
  }
}
