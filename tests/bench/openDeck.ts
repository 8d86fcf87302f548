import { randomBytes } from 'node:crypto'
import { PNG } from 'pngjs'
import { openWebSite } from '../pages/webPage'
import { signIn } from '../support/signIn'

const [SLIDES, ROUNDS] = [40, 5]

/** A picture of some 350 KB, which cannot be made much smaller, as photographs are. */
function photograph() {
  const png = new PNG({ width: 420, height: 300 })
  randomBytes(png.data.length).copy(png.data)
  for (let alpha = 3; alpha < png.data.length; alpha += 4) png.data[alpha] = 255
  return new Uint8Array(PNG.sync.write(png))
}

const slideOf = (index: number) =>
  index % 4 === 0
    ? `<!-- .slide: class="lw-cover lw-scrim" data-background-image="Photo ${index}.png" -->\n# Part ${index}`
    : `## Slide ${index}\n\n- one\n- two\n\n![A photo](<Photo ${index}.png>)`

/** What passes between the answer with a deck of 40 slides and 14 MB of pictures, and its first slide, in ms. */
export async function measureOpenDeck(): Promise<number> {
  const site = await openWebSite()
  try {
    const { knowledge, people } = site.deployment.data
    const [maria] = people
    if (!maria) throw new Error('Nobody works here.')
    const numbers = Array.from({ length: SLIDES }, (_, index) => index)
    for (const index of numbers) {
      const path = `company/Photo ${index}.png`
      const picture = { bytes: photograph(), content_type: 'image/png' }
      knowledge.create({ kind: 'file', path, ...picture }, maria)
    }
    const content = `---\ndeck: reveal\n---\n\n${numbers.map(slideOf).join('\n\n---\n\n')}\n`
    for (let round = 0; round < ROUNDS; round += 1) {
      knowledge.create({ kind: 'document', path: `company/Deck ${round}.md`, content }, maria)
    }
    const rounds: number[] = []
    while (rounds.length < ROUNDS) {
      // Everybody who comes has no picture yet.
      const page = await site.visit()
      await signIn(page)
      await page.getByRole('button', { name: 'Show spaces' }).click()
      await page.locator('[data-path="company"]').click()
      const path = `company/Deck ${rounds.length}.md`
      await page.locator(`[data-path="${path}"]`).waitFor()
      rounds.push(await page.evaluate<number>(`(${OPEN})('${path}')`))
      await page.context().close()
    }
    // A busy machine only adds.
    return Math.min(...rounds)
  } finally {
    await site.close()
  }
}

const OPEN = `async (path) => {
  document.querySelector('[data-path="' + path + '"]').click()
  while (!document.querySelector('.deck-stage [data-frame-loaded]'))
    await new Promise(requestAnimationFrame)
  const shown = performance.now()
  const answer = performance
    .getEntriesByType('resource')
    .findLast(({ name }) => decodeURI(name).endsWith('/knowledge/documents/' + path))
  return shown - answer.responseEnd
}`
