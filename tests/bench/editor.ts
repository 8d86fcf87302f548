import { buildPageScript, openBrowser } from './pageScript'

/** Each in ms. */
export interface EditorFigures {
  /** Until a document of 200 KB can be edited, once its editor is loaded. */
  opening: number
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
    const rounds: EditorFigures[] = []
    while (rounds.length < ROUNDS) {
      rounds.push(await page.evaluate<EditorFigures>('measureEditing(200)'))
    }
    // A busy machine only adds.
    const best = (name: keyof EditorFigures) => Math.min(...rounds.map((round) => round[name]))
    return { opening: best('opening'), key: best('key'), writing: best('writing') }
  } finally {
    await browser.close()
  }
}
