import type { Page } from 'playwright-core'
import { PNG } from 'pngjs'
import { expect, test } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()

const LONG = 'engineering/Launch/Launch in four countries.md'
const SHORT = 'company/Launch in ten minutes.md'

function nodeAt(path: string) {
  const { people, knowledge } = site.deployment.data
  const [maria] = people
  if (!maria) throw new Error('Nobody works here.')
  return knowledge.open(path, maria).node
}
const write = (path: string, content: string) =>
  site.deployment.data.knowledge.commit(nodeAt(path), content, { id: 'agent', label: 'Agent' })

async function open(page: Page, path: string) {
  await page.keyboard.press('Control+k')
  await page.keyboard.type(path.slice(path.lastIndexOf('/') + 1))
  await page.getByText(path).first().click()
  await page.locator('.stored-page[data-frame-loaded]').waitFor()
}
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const slidesOf = (page: Page) => page.frameLocator('.swapped-frame > iframe:last-child')
const shownSlide = (page: Page, text: string) =>
  slidesOf(page).locator('section.present', { hasText: text })

const visit = (person?: string) => site.enter('/', { person })

/** How much of the picture is not its most frequent colour. */
function inkOf(picture: Buffer): number {
  const { data, width, height } = PNG.sync.read(picture)
  const counts = new Map<number, number>()
  for (let i = 0; i < data.length; i += 4) {
    const colour = data.readUInt32BE(i)
    counts.set(colour, (counts.get(colour) ?? 0) + 1)
  }
  return 1 - Math.max(...counts.values()) / (width * height)
}

test('stays on its slide when somebody else writes the deck, and is never blank', async () => {
  const page = await visit()
  await open(page, LONG)
  // A narrow panel that grows is where slides went blank.
  await button(page, 'Fullscreen').click()
  await shownSlide(page, 'Launch in four').click()
  for (let i = 0; i < 7; i += 1) await page.keyboard.press('ArrowRight')
  await shownSlide(page, 'What leaves, and when').waitFor()
  write(LONG, nodeAt(LONG).content.replace('What leaves, and when', 'What has left'))
  const stage = page.locator('.deck-stage')
  const ink: number[] = []
  while (ink.length < 40 && (await shownSlide(page, 'What has left').count()) === 0) {
    ink.push(inkOf(await stage.screenshot()))
  }
  expect(Math.min(...ink)).toBeGreaterThan(0.01)
  await shownSlide(page, 'What has left').waitFor()
  // Its keys still turn the slides.
  await page.keyboard.press('ArrowRight')
  await shownSlide(page, 'I will sell it').waitFor()
})

test('shows a deck without a slow image, and the image once it is there', async () => {
  const parts = nodeAt('engineering/Lamp 2/Parts.webp')
  const release = site.deployment.faults.hold({ path: /Parts\.webp/ })
  const text = nodeAt(LONG).content
  write(LONG, text.replace('"../Lamp 2/Parts.webp"', `"loomwell-image:${parts.id}"`))
  const page = await visit()
  await open(page, LONG)
  await button(page, 'Fullscreen').click()
  await shownSlide(page, 'Launch in four').click()
  const background = slidesOf(page).locator('.slide-background.present .slide-background-content')
  const image = () =>
    background.evaluate((shown) => Reflect.get(shown, 'style').backgroundImage as string)
  await expect.poll(image).toContain('blob:')
  for (let i = 0; i < 5; i += 1) await page.keyboard.press('ArrowRight')
  await shownSlide(page, 'Every part comes off').waitFor()
  const width = () =>
    slidesOf(page)
      .locator('section.present img')
      .evaluate((shown) => Reflect.get(shown, 'naturalWidth') as number)
  expect(await width()).toBe(0)
  release()
  await expect.poll(width).toBeGreaterThan(0)
  write(LONG, text)
})

test('leads back to the slide and to the line where somebody was', async () => {
  const page = await visit()
  await open(page, LONG)
  await button(page, 'Fullscreen').click()
  await shownSlide(page, 'Launch in four').click()
  await page.keyboard.press('ArrowRight')
  await shownSlide(page, 'Today').waitFor()
  await button(page, 'Edit markdown').click()
  const field = page.getByLabel('Deck markdown source')
  const place = () =>
    field.evaluate((text) => ['selectionEnd', 'scrollTop'].map((name) => Reflect.get(text, name)))
  await field.press('Control+End')
  const end = await place()
  expect(end[1]).toBeGreaterThan(0)
  await button(page, 'View slides').click()
  await shownSlide(page, 'Today').waitFor()
  await button(page, 'Edit markdown').click()
  expect(await place()).toEqual(end)
})

test('writes each deck its own words, whichever is open when they are stored', async () => {
  const page = await visit()
  const field = page.getByLabel('Deck markdown source')
  const typeAtEnd = async (words: string) => {
    await button(page, 'Edit markdown').click()
    await field.press('Control+End')
    await page.keyboard.type(words)
  }
  const release = site.deployment.faults.hold({ method: 'PUT' })
  const [long, short] = [nodeAt(LONG).content, nodeAt(SHORT).content]
  await open(page, LONG)
  await typeAtEnd('For the long one')
  await page.getByText('Saving…').waitFor()
  await open(page, SHORT)
  await typeAtEnd('For the short one')
  release()
  await expect.poll(() => nodeAt(SHORT).content).toBe(`${short}For the short one`)
  await expect.poll(() => nodeAt(LONG).content).toBe(`${long}For the long one`)
  expect(await page.getByText('This deck changed elsewhere.').count()).toBe(0)
})

test('asks only about lines that two people have changed, and leaves all others as they are', async () => {
  const page = await visit()
  const text = '---\ndeck: reveal\n---\n\n# One\n\n---\n\n# Two\n'
  write(SHORT, text)
  await open(page, SHORT)
  await button(page, 'Edit markdown').click()
  const field = page.getByLabel('Deck markdown source')
  const notice = page.getByText('This deck changed elsewhere.')
  const conflictIn = async (mine: string, theirs: string) => {
    const release = site.deployment.faults.hold({ method: 'PUT' })
    await field.fill(mine)
    await page.getByText('Saving…').waitFor()
    write(SHORT, theirs)
    release()
    await notice.waitFor()
  }
  await conflictIn(text.replace('One', 'Mine'), text.replace('One', 'Theirs').replace('Two', '2'))
  await button(page, 'Keep mine').click()
  await expect
    .poll(() => nodeAt(SHORT).content)
    .toBe(text.replace('One', 'Mine').replace('Two', '2'))
  await expect.poll(() => notice.count()).toBe(0)

  await conflictIn(text.replace('One', 'Mine again'), text.replace('One', 'Theirs again'))
  await button(page, 'Load latest').click()
  await expect.poll(() => field.inputValue()).toBe(text.replace('One', 'Theirs again'))
  expect(nodeAt(SHORT).content).toBe(text.replace('One', 'Theirs again'))
})

test('leaves the text open while somebody changes what makes it a deck', async () => {
  const page = await visit()
  await open(page, SHORT)
  await button(page, 'Edit markdown').click()
  const field = page.getByLabel('Deck markdown source')
  const text = await field.inputValue()
  await field.fill(text.replace('deck: reveal', 'deck: rev'))
  await page.getByText('Saved just now').waitFor()
  expect(nodeAt(SHORT).content).toContain('deck: rev\n')
  await field.fill(text)
  await button(page, 'View slides').click()
  await page.locator('.deck-stage').waitFor()
})

test('prints each slide on a page of its own, with its images, whether or not it is saved', async () => {
  const page = await visit()
  await open(page, LONG)
  const release = site.deployment.faults.hold({ method: 'PUT' })
  await button(page, 'Edit markdown').click()
  await page.getByLabel('Deck markdown source').press('Control+End')
  await page.keyboard.type('\n---\n\nNot saved yet')
  await button(page, 'More options').click()
  const opened = page.waitForEvent('popup')
  await button(page, 'Print page').click()
  const paper = (await opened).frameLocator('iframe')
  await paper.locator('.pdf-page', { hasText: 'Not saved yet' }).waitFor()
  expect(await paper.locator('.pdf-page').count()).toBe(13)
  expect(await paper.locator('.pdf-page img').getAttribute('src')).toMatch(/^data:image/)
  release()
})

test('prints no deck that was never laid out, and says so', async () => {
  const page = await visit()
  const keepsLayoutBack =
    "window.addEventListener('pdf-ready', (event) => event.stopPropagation(), true)"
  write(SHORT, `---\ndeck: reveal\n---\n\n<img src="data:," onerror="${keepsLayoutBack}">\n`)
  await open(page, SHORT)
  await button(page, 'More options').click()
  const opened = page.waitForEvent('popup')
  await button(page, 'Print page').click()
  const paper = await opened
  const closed = paper.waitForEvent('close')
  await paper.frameLocator('iframe').locator('.pdf-page').waitFor()
  await page.clock.install()
  await page.clock.runFor(12_000)
  await page.getByText("Couldn't generate the print preview.").waitFor()
  await closed
})

test('presents a deck from its first slide, with the keys, until Escape', async () => {
  const page = await visit()
  await open(page, LONG)
  expect(await button(page, 'Present').count()).toBe(0)
  await button(page, 'Fullscreen').click()
  await shownSlide(page, 'Launch in four').click()
  await page.keyboard.press('ArrowRight')
  await button(page, 'Present').click()
  const stage = page.getByRole('dialog', { name: /^Presentation/ })
  const slide = (text: string) =>
    stage.frameLocator('iframe').locator('section.present', { hasText: text })
  await slide('Launch in four').waitFor()
  await stage.locator('[data-frame-loaded]').waitFor()
  await page.keyboard.press('ArrowRight')
  await slide('Today').waitFor()
  await page.keyboard.press('Escape')
  await stage.waitFor({ state: 'detached' })
  // Only the presentation has ended.
  await button(page, 'Exit fullscreen').waitFor()
  await shownSlide(page, 'Today').waitFor()
})

test('shows a deck to readers without a way to change it', async () => {
  const page = await visit('ines')
  await open(page, SHORT)
  await page.getByText('Read-only', { exact: true }).waitFor()
  expect(await button(page, 'Edit markdown').count()).toBe(0)
})
