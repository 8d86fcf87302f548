import { openWebSite } from '../pages/webPage'
import { signIn } from '../support/signIn'
import { textOf } from './markdown/longText'

/** What passes after the answer with a document of 200 KB has arrived, in ms. */
export interface OpenDocumentFigures {
  /** Until its beginning can be read. */
  firstScreen: number
  /** Until all of it is there. */
  whole: number
}

const ROUNDS = 5

export async function measureOpenDocument(): Promise<OpenDocumentFigures> {
  const site = await openWebSite()
  try {
    const { knowledge, people } = site.deployment.data
    const [maria] = people
    if (!maria) throw new Error('Nobody works here.')
    const text = textOf(200)
    const last = /^## (Step \d+)(?![^]*^## )/m.exec(text)?.[1]
    for (let round = 0; round < ROUNDS; round += 1) {
      const path = `company/Long ${round}.md`
      knowledge.create({ kind: 'document', path, content: `# Long ${round}\n\n${text}` }, maria)
    }
    const page = await site.visit()
    page.setDefaultTimeout(60_000)
    await signIn(page)
    await page.getByRole('button', { name: 'Show spaces' }).click()
    await page.locator('[data-path="company"]').click()
    await page.locator('[data-path="company/Long 0.md"]').waitFor()
    const rounds: OpenDocumentFigures[] = []
    while (rounds.length < ROUNDS) {
      rounds.push(
        await page.evaluate<OpenDocumentFigures>(`(${OPEN})(${rounds.length}, '${last}')`),
      )
    }
    // A busy machine only adds.
    const best = (name: keyof OpenDocumentFigures) =>
      Math.min(...rounds.map((round) => round[name]))
    return { firstScreen: best('firstScreen'), whole: best('whole') }
  } finally {
    await site.close()
  }
}

const OPEN = `async (round, last) => {
  const frame = () => new Promise(requestAnimationFrame)
  const shown = async (isShown) => {
    while (!isShown()) await frame()
    // A message comes after the frame that is being drawn.
    await new Promise((resolve) => {
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = resolve
      port2.postMessage(null)
    })
    return performance.now()
  }
  const path = 'company/Long ' + round + '.md'
  document.querySelector('[data-path="' + path + '"]').click()
  const text = (selector) => document.querySelector('.document-body ' + selector)?.textContent
  const first = await shown(() => text('h1') === 'Long ' + round)
  const whole = await shown(() => text('.message-content')?.includes(last))
  const answer = performance
    .getEntriesByType('resource')
    .findLast(({ name }) => decodeURI(name).endsWith('/knowledge/documents/' + path))
  await new Promise((resolve) => setTimeout(resolve, 500))
  return { firstScreen: first - answer.responseEnd, whole: whole - answer.responseEnd }
}`
