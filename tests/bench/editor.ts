import { buildPageScript, openBrowser } from './pageScript'

/** Each in ms. */
export interface EditorFigures {
  /** Until a document of 200 KB can be edited, once its editor is loaded and has read the text. */
  opening: number
  /** The same for somebody who was quicker. */
  openingAtOnce: number
  /** The same for the minutes of many meetings, which define their links at the end. */
  openingMinutes: number
  /** What a key costs there, until its letter is painted. */
  key: number
  /** What it takes to write the text out after one. */
  writing: number
}

const ROUNDS = 5

interface Round {
  opening: number
  openingAtOnce: number
  openingMinutes: number
  keys: number[]
  writing: number
}

export async function measureEditor(): Promise<EditorFigures> {
  const script = await buildPageScript('./documents/page.tsx')
  const browser = await openBrowser()
  try {
    const page = await browser.newPage()
    await page.addScriptTag({ content: script })
    const measure = (text: 'mixed' | 'minutes', isReadAhead: boolean) =>
      page.evaluate<Pick<Round, 'opening' | 'keys' | 'writing'>>(
        `measureEditing('${text}', ${isReadAhead})`,
      )
    const rounds: Round[] = []
    while (rounds.length < ROUNDS) {
      const { opening: openingAtOnce } = await measure('mixed', false)
      const { opening: openingMinutes } = await measure('minutes', false)
      rounds.push({ ...(await measure('mixed', true)), openingAtOnce, openingMinutes })
    }
    // A busy machine only adds.
    const best = (figure: (round: Round) => number) => Math.min(...rounds.map(figure))
    const keys = rounds[0]?.keys.map((_, at) => best(({ keys }) => keys[at] ?? Infinity)) ?? []
    return {
      opening: best(({ opening }) => opening),
      openingAtOnce: best(({ openingAtOnce }) => openingAtOnce),
      openingMinutes: best(({ openingMinutes }) => openingMinutes),
      key: keys.toSorted((a, b) => a - b)[Math.floor(keys.length * 0.95)] ?? Infinity,
      writing: best(({ writing }) => writing),
    }
  } finally {
    await browser.close()
  }
}
