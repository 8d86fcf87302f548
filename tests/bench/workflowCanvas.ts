import { buildPageScript, openBrowser } from './pageScript'

/** Each in ms, for a workflow of 100 steps. */
export interface WorkflowCanvasFigures {
  /** Until its steps and routes are on the screen. */
  opening: number
  /** The longest frame while somebody moves across it. */
  longestFrame: number
}

const ROUNDS = 5

export async function measureWorkflowCanvas(): Promise<WorkflowCanvasFigures> {
  const script = await buildPageScript('./workflows/page.tsx')
  const browser = await openBrowser()
  try {
    const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
    await page.addScriptTag({ content: script })
    const rounds: WorkflowCanvasFigures[] = []
    while (rounds.length < ROUNDS) {
      const opening = await page.evaluate<number>('measureOpening(100)')
      rounds.push({ opening, longestFrame: await page.evaluate<number>('measureMoving()') })
    }
    // A busy machine only adds.
    const best = (name: keyof WorkflowCanvasFigures) =>
      Math.min(...rounds.map((round) => round[name]))
    return { opening: best('opening'), longestFrame: best('longestFrame') }
  } finally {
    await browser.close()
  }
}
