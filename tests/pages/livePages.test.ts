/*
 * Tests an HTML document that people edit inside a frame while others may change it too. Each test
 * opens the same page through the search, acts in the frame and compares the result with the
 * content stored in the deployment. Commits made in the deployment play the agent or a colleague,
 * and held requests bring a save and such a commit into conflict. When the stored page changes, a
 * new frame takes the place of the old one, so helpers look for the latest frame or go through all
 * of them.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()

const PATH = 'brand/Packaging/Samples.html'

/**
 * Asked anew for each look, so that the content is the latest. Setting live_sync on the result
 * changes the stored document itself.
 */
function board() {
  const { people, knowledge } = site.deployment.data
  const [maria] = people
  if (!maria) throw new Error('Nobody works here.')
  return knowledge.open(PATH, maria).node
}

/**
 * Leaves the choice of person to the site when none is named.
 */
async function openBoard(person?: string) {
  const page = await site.enter('/', { person })
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Samples')
  await page.getByText(PATH).first().click()
  // Waits until the frame has loaded, as clicks and keys before that could be lost.
  await page.locator('.stored-page[data-frame-loaded]').waitFor()
  // While one frame replaces another, both exist for a moment; the last child is the newer.
  return { page, frame: page.frameLocator('.swapped-frame > iframe:last-child') }
}

/**
 * Runs inside a frame and pastes at its focused element. The block yields what dispatchEvent
 * returns: false if a listener has prevented the paste, true if it is left to the page itself.
 */
const PASTE_TWO_IMAGES = `{
  const pixel = atob('R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==')
  const bytes = Uint8Array.from(pixel, (letter) => letter.charCodeAt(0))
  const clipboardData = new DataTransfer()
  for (const name of ['a.gif', 'b.gif'])
    clipboardData.items.add(new File([bytes], name, { type: 'image/gif' }))
  const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
  document.activeElement.dispatchEvent(paste)
}`
/**
 * Outer documents also report the focus when it is in a frame of theirs, but their active element
 * is that frame and not editable. The two conditions together leave the frame with the caret.
 */
const HAS_CARET = 'document.hasFocus() && document.activeElement.isContentEditable'
/** Where somebody writes, whose page may be about to give way to a newer one. */
async function pasteTwoImages(page: Page) {
  for (const frame of page.frames()) {
    if (await frame.evaluate(HAS_CARET)) await frame.evaluate(PASTE_TWO_IMAGES)
  }
}
/**
 * Gives undefined rather than 0 when there is no such image, so a comparison with a number then
 * fails.
 */
const imagesIn = (html: string) => html.match(/<img src="loomwell-image:[\da-f-]{36}"/g)?.length

test('keeps a sentence and two images that are pasted at once, and leaves the head alone', async () => {
  const before = board().content
  const { page, frame } = await openBoard()
  const intro = frame.locator('[data-id=intro]')
  await intro.click()
  await page.keyboard.press('End')
  await page.keyboard.type(' Photos are below.')
  await page.getByText('Saved just now').waitFor()

  await pasteTwoImages(page)
  // One image was on the page before, and the two pasted ones make three.
  await expect.poll(() => imagesIn(board().content)).toBe(3)
  // Counts images with a natural width above 0, those that have really been loaded and are not
  // just present as tags.
  await expect
    .poll(() =>
      frame
        .locator('img')
        .evaluateAll((all) => all.filter((image) => Reflect.get(image, 'naturalWidth') > 0).length),
    )
    .toBe(3)
  const { content } = board()
  expect(content).toContain('Everybody sees it. Photos are below.</p>')
  // None of the forms an image has while it is being edited, nor attributes of the editor, may end
  // up in the stored page.
  expect(content).not.toMatch(/data:|blob:|data-lw/)
  // Compares all that comes before the body, which has to be the same to the letter.
  expect(content.split('<body>')[0]).toBe(before.split('<body>')[0])
})

test('stores nothing that a page writes in the name of whoever only looks at it', async () => {
  const { page } = await openBoard()
  // Lets the page claim that it was edited: first with its true content as the state before, then
  // with a new text as changed and ready to store. Nobody has touched it.
  await page.frames().at(-1)?.evaluate(`{
    const html = '<main data-sync-root>Maria agrees</main>'
    const before = document.querySelector('[data-sync-root]').outerHTML
    parent.postMessage({ type: 'lw:before', html: before }, '*')
    for (const type of ['lw:dirty', 'lw:commit']) parent.postMessage({ type, html }, '*')
  }`)
  // Goes to another document, as leaving is a moment when something still waiting would be stored.
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Launch plan.md')
  await page.getByRole('option', { name: 'Launch plan.md' }).first().click()
  await page.getByRole('heading', { name: 'What has to be true' }).waitFor()
  // Looks at the bodies of all requests and not just at the content, so an attempt that was turned
  // down would show as well.
  const sent = site.deployment.traffic.requests.map(({ body }) => JSON.stringify(body))
  expect(sent.join()).not.toContain('Maria agrees')
})

test('lets readers use a page without keeping what they do, and shows them news where they are', async () => {
  const { page, frame } = await openBoard('ines')
  await page.getByText('Read-only', { exact: true }).waitFor()
  expect(await page.getByRole('button', { name: 'Save now' }).count()).toBe(0)
  const before = board().content
  await frame.locator('[data-id=porto]').dragTo(frame.locator('[data-id=arrived]'))
  await frame.locator('body').evaluate((body) => {
    // Makes the page high enough to be scrolled down by 500.
    body.style.paddingBottom = '4000px'
    body.ownerDocument.defaultView?.scrollTo(0, 500)
  })
  // Nobody stores their images, so the page itself gets them.
  expect(await page.frames().at(-1)?.evaluate(PASTE_TWO_IMAGES)).toBe(true)
  // There is no sign to wait for when nothing is stored, so this leaves time for a save that
  // should not come.
  await page.waitForTimeout(500)
  expect(board().content).toBe(before)

  // The added height of the reader is gone in the new page. The news brings its own 4000 pixels,
  // without which 500 could not be reached again.
  const news = before.replace('</main>', '<p style="height: 4000px">News</p></main>')
  site.deployment.data.knowledge.commit(board(), news, { id: 'agent', label: 'Agent' })
  await frame.getByText('News').waitFor()
  const scrollTop = () => frame.locator('html').evaluate((html) => html.scrollTop)
  await expect.poll(scrollTop).toBe(500)
  expect(board().content).toBe(news)
})

test('prints a page as it is on screen, with its images, whether or not it is saved', async () => {
  const { page, frame } = await openBoard()
  // Without this the words would be saved soon, and the print could just as well come from the
  // stored page.
  await page.getByRole('button', { name: 'Turn off auto-sync' }).click()
  await frame.locator('[data-id=intro]').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' Not saved yet.')
  await page.getByText('Unsaved changes').waitFor()
  await page.getByRole('button', { name: 'Fullscreen' }).click()
  await page.getByRole('button', { name: 'Print page' }).click()
  const paper = await page.locator('iframe[title="Print preview"]').getAttribute('srcdoc')
  expect(paper).toContain('Not saved yet.')
  // The images are part of the printed document itself, so it need not fetch them.
  expect(paper).toMatch(/<img src="data:image\/webp;base64,/)
  expect(board().content).not.toContain('Not saved yet.')
})

test('lets people keep their words without the text behind the page, and what others did elsewhere', async () => {
  const before = board().content
  // Set before the page is opened, so that it saves by itself from the start.
  board().live_sync = true
  const { page, frame } = await openBoard()
  // Holds the save back until the other commit is in. It then rests on content that is no longer
  // the latest, which makes the conflict.
  const release = site.deployment.faults.hold({ method: 'PUT' })
  await frame.locator('[data-id=intro]').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' Mine.')
  await page.getByText('Saving…').waitFor()
  // Changes two places: the sentence that is also being edited here, and a "Packed" further down
  // that nobody else touches.
  const theirs = before.replace(/(data-id="intro">)/, '$1Theirs. ').replace('>Packed <', '>Ready <')
  site.deployment.data.knowledge.commit(board(), theirs, { id: 'ines', label: 'Ines' })
  release()
  await page.getByRole('button', { name: 'Keep mine' }).click()
  // "Keep mine" decides about the sentence in dispute alone: " Mine." stays, "Theirs. " goes, and
  // "Ready" must still come in. The pattern [^]* also runs across line breaks.
  await expect.poll(() => board().content).toMatch(/ Mine\.<\/p>[^]*>Ready </)
  expect(board().content).not.toMatch(/Theirs|<<<<<<</)
  await page.getByRole('button', { name: 'Keep mine' }).waitFor({ state: 'detached' })
})

test('asks before a browser closes with changes that nobody has saved', async () => {
  board().live_sync = false
  const { page, frame } = await openBoard()
  await frame.locator('[data-id=intro]').click()
  await page.keyboard.type('Not saved yet. ')
  await page.getByText('Unsaved changes').waitFor()
  // Waits for the question before closing. The close itself returns without waiting for what is
  // answered.
  const question = page.waitForEvent('dialog')
  await page.close({ runBeforeUnload: true })
  expect((await question).type()).toBe('beforeunload')
  // Refusing keeps the page open, so the words can still be saved.
  await (await question).dismiss()
  await page.getByRole('button', { name: 'Save now' }).click()
  await page.getByText('Saved just now').waitFor()
  const isClosed = page.waitForEvent('close')
  await page.close({ runBeforeUnload: true })
  // Once saved, the page has to close without anybody answering a question.
  await isClosed
})

test('has nothing left to save when somebody takes back what they have just done', async () => {
  const html = board().content.replace('</main>', '<input type="checkbox" data-id="all"></main>')
  site.deployment.data.knowledge.commit(board(), html, { id: 'agent', label: 'Agent' })
  board().live_sync = true
  const { page, frame } = await openBoard()
  const box = frame.locator('[data-id=all]')
  await box.click()
  await page.getByText('Saved just now').waitFor()
  // Two clicks untick the box and tick it again, which ends at the state that was saved before.
  await box.dblclick()
  // Time for a save that might still be under way before the result is looked at.
  await page.waitForTimeout(1000)
  await page.getByText('Unsaved changes').waitFor({ state: 'detached' })
  // Differs from the first content by the checked attribute alone, so the double click has left no
  // other trace.
  const ticked = html.replace('data-id="all"', 'data-id="all" checked')
  await expect.poll(() => board().content).toBe(ticked)
})

/**
 * The order counts below: from the intro, one Tab leads to the checkbox and a second to the note.
 */
const FORM = `<!doctype html>
<main data-sync-root>
  <p>News</p>
  <p contenteditable data-id="intro">Intro</p>
  <input type="checkbox" data-id="done">
  <p contenteditable data-id="note">Note</p>
</main>`

test('lets people go on where they are when others change the page', async () => {
  const agentWrites = (content: string) => {
    const actor = { id: 'agent', label: 'Agent' }
    // Named as coming from an agent, which is what the page reports as "Updated by agent".
    site.deployment.data.knowledge.commit(board(), content, actor, { source: 'agent' })
  }
  agentWrites(FORM)
  board().live_sync = true
  const { page, frame } = await openBoard()
  const isShown = async (news: string) => {
    await frame.getByText(news).waitFor()
    // One frame left means that the change of frames is over, and keys reach the new one.
    await expect.poll(() => page.locator('.swapped-frame > iframe').count()).toBe(1)
  }

  await frame.locator('[data-id=done]').click()
  await expect.poll(() => board().content).toContain('"done" checked')
  agentWrites(board().content.replace('News', 'First news'))
  await isShown('First news')
  // Unticks the box without a click, so the focus must have gone over to the same box in the new
  // frame.
  await page.keyboard.press('Space')
  await expect.poll(() => board().content).not.toContain('"done" checked')

  await frame.locator('[data-id=intro]').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' one')
  // Written while somebody is typing, perhaps before " one" is stored. The last check makes sure
  // that it was not lost on the way.
  agentWrites(board().content.replace('First news', 'Second news'))
  await page.getByText('Updated by agent').waitFor()
  // Two Tabs to the note and End behind its last letter, where " two" makes "Note two".
  for (const key of ['Tab', 'Tab', 'End']) await page.keyboard.press(key)
  await page.keyboard.type(' two')
  await expect.poll(() => board().content).toContain('>Note two</p>')
  // The image is shown at once, and with it all that is new.
  await pasteTwoImages(page)
  await expect.poll(() => frame.locator('img').count()).toBe(2)
  await isShown('Second news')
  // Again without a click: the caret must be where it was in the new frame. As "Note two three" is
  // in one piece, the images do not lie between the words.
  await page.keyboard.type(' three')
  await expect.poll(() => board().content).toContain('>Note two three</p>')
  expect(board().content).toContain('>Intro one</p>')
})

test('puts a page on the rail under an icon of choice, and says so when that fails', async () => {
  const { page } = await openBoard()
  // Opens the choice of icons, moves through it with the given keys and takes what is marked then.
  const pinAs = async (...keys: string[]) => {
    await page.getByRole('button', { name: 'Pin Application' }).click()
    for (const key of keys) await page.keyboard.press(key)
    await page.keyboard.press('Enter')
  }
  const answer = { status: 403, body: { message: 'Your rail is full.' } }
  // Turns down one request, so the second attempt below can succeed. The message of the answer has
  // to reach the person.
  site.deployment.faults.add({ method: 'PUT', path: /pinned/, answer })
  await pinAs()
  await page.getByText('Your rail is full.').waitFor()
  expect(await page.getByText('Added to sidebar').count()).toBe(0)
  expect(await page.getByRole('button', { name: 'Open Samples' }).count()).toBe(0)

  // One down and one to the right from the first icon lands on the briefcase, which the stored pin
  // must name.
  await pinAs('ArrowDown', 'ArrowRight')
  await page.getByText('Added to sidebar').waitFor()
  await page.getByRole('button', { name: 'Open Samples' }).waitFor()
  await expect.poll(() => site.deployment.data.pins.at(-1)?.icon).toBe('briefcase')
})
