import { median } from './median'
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

const ROUNDS = 3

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
    const of = (name: keyof EditorFigures) => median(rounds.map((round) => round[name]))
    return { opening: of('opening'), key: of('key'), writing: of('writing') }
  } finally {
    await browser.close()
  }
}
