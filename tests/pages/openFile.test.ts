/*
 * Edits a Markdown file in the browser while the tests act as a colleague on the deployment's
 * data, and compares what the page shows with what is stored. Before each test a new document is
 * created, opened and put into the editor, so a test can type at once. Changes of role, faults and
 * writes of the colleague then come in between, and the typed words must neither get lost nor be
 * stored without the right to. The last two tests leave the editor for images and for the tools
 * beside a title.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

/**
 * Full of things that an editor might tidy up: three spaces after a colon, stars as bullets, a
 * formula, raw HTML. The tests compare the stored text as a whole, so any reformatting fails them.
 * If the script or the handler ran, the title of the page would become "broken".
 */
const TEXT = `---
name:   Kept as it is
---

# The plan

See [[engineering/Launch/Launch plan.md|the plan]] and $a^2$.

* one
* two

<div onclick="document.title = 'broken'"><script>document.title = 'broken'</script>

**kept**

</div>

<table><tr><td colspan="2">wide</td></tr><tr><td>a</td><td>b</td></tr></table>

The end.
`

const path = 'engineering/Plan.md'

const site = freshWebSite()
let page: Page

const row = (at: string) => page.locator(`[data-path="${at}"]`)
const button = (name: string) => page.getByRole('button', { name, exact: true })
const editor = () => page.getByLabel('Markdown editor')
const data = () => site.deployment.data
/**
 * expect.unreachable() throws, so an index without a person fails the test right here, and callers
 * needn't deal with undefined.
 */
const person = (index: number) => data().people[index] ?? expect.unreachable()
/**
 * Reads as the colleague who created the document, and so still works after the user at the page
 * has lost access.
 */
const stored = () => data().knowledge.open(path, person(1)).node
const writes = () =>
  site.deployment.traffic.to('PUT', `/v1/knowledge/documents/${encodeURI(path)}/update`)

/**
 * Commits as the colleague, on top of whatever is stored at this moment.
 */
function write(content: string) {
  const { id, email } = person(1)
  data().knowledge.commit(stored(), content, { id, label: email })
}

/** Gives Maria another role in the Space, or none. */
function setRole(role: 'reader' | 'writer' | null) {
  const maria = person(0)
  const space = data().knowledge.spaces.find(({ code }) => code === 'engineering')
  if (!space) throw new Error('There is no such Space.')
  // The former membership goes first in any case, so that nobody is in the list twice. With null
  // nothing replaces it.
  const others = space.members.filter(({ user_id }) => user_id !== maria.id)
  space.members = role ? [...others, { user_id: maria.id, role }] : others
  // Comes after the new list is in place, so that whoever hears of the change and asks again gets
  // the new role.
  data().access.changed(maria, 'space.member_changed', space.id)
}

/** Opens a new document of a colleague, with the caret at its end. */
beforeEach(async () => {
  page = await site.enter('/files')
  // The Space is opened before the document exists, so its row has to appear without a reload.
  await row('engineering').click()
  data().knowledge.create({ kind: 'document', path, content: TEXT }, person(1))
  await row(path).click()
  await page.getByText('The end.').waitFor()
  await button('Edit').click()
  await editor().waitFor()
  // Forgets the requests made so far, so that writes() tells only of what the test itself causes.
  site.deployment.traffic.clear()
})

it('stores what is typed and nothing else, and shows it everywhere at once', async () => {
  const { revision } = stored()
  await page.keyboard.type(' Zebra')
  await page.getByText('Unsaved changes').waitFor()
  await page.getByText('Saved just now').waitFor()
  expect(stored().content).toBe(TEXT.replace('end.', 'end. Zebra'))
  // Six keystrokes lead to one write, which names the revision that was read before the typing.
  expect(writes().map(({ body }) => body)).toEqual([
    expect.objectContaining({ revision, origin: expect.any(String) }),
  ])
  expect(await page.title()).not.toBe('broken')

  await page.keyboard.type(' Quagga')
  // Nothing waits for the second word to be saved, so the history opens over unsaved text and has
  // to give it back when it closes.
  await button('More options').click()
  await button('History').click()
  await button('Close version history').click()
  await page.getByText('The end. Zebra Quagga').waitFor()
  await expect.poll(() => page.locator(':focus').getAttribute('aria-label')).toBe('More options')
  // The waiting starts before the click. The other way round, the download could begin unnoticed.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    button('Download file').click(),
  ])
  expect(await readFile(await download.path(), 'utf8')).toContain('Zebra Quagga')
})

it('joins what two people write at the same time, through an outage', async () => {
  await page.keyboard.type(' Zebra')
  site.deployment.faults.add({ method: 'PUT', cut: 'answer' })
  write(stored().content.replace('# The plan', '# Our plan'))
  await editor().getByRole('heading', { name: 'Our plan' }).waitFor()
  await page.keyboard.type(' Quagga')
  // The exact text also shows that the write whose answer was cut wasn't applied twice, as Zebra
  // is in it just once.
  await expect
    .poll(() => stored().content)
    .toBe(TEXT.replace('The plan', 'Our plan').replace('end.', 'end. Zebra Quagga'))
})

it('keeps unsaved words while access is verified, and stores them only with the right to', async () => {
  const reading = { method: 'GET', path: `/v1/knowledge/documents/${encodeURI(path)}` }
  // Only the reading of this one document fails, until the returned function is called.
  const answer = site.deployment.faults.add({ ...reading, times: 100, answer: { status: 503 } })
  await page.keyboard.press('Home')
  await page.keyboard.type('Zebra ')
  setRole('writer')
  await page.getByText('Checking current file access…').waitFor()
  answer()
  // Home went to the start of the last line, so the word stands before "The end." The next one
  // follows it directly, which shows that the caret has kept its place through the check.
  await editor().getByText('Zebra The end.').waitFor()
  await page.keyboard.type('and ')
  await expect.poll(() => stored().content).toBe(TEXT.replace('The end', 'Zebra and The end'))

  await page.keyboard.type('Quagga ')
  setRole('reader')
  await page
    .getByText('Unsaved changes are kept in this session because write access changed.')
    .waitFor()
  // Without any role even the text that was on the page has to go, while the unsaved words wait
  // for the right to come back.
  setRole(null)
  await page.getByText('Access to this file could not be verified.').waitFor()
  expect(await page.getByText('The end.').isVisible()).toBe(false)
  expect(stored().content).not.toContain('Quagga')
  setRole('writer')
  await button('Edit').click()
  await editor().getByText('Zebra and Quagga').waitFor()
  await button('Done editing').click()
  await expect.poll(() => stored().content).toContain('Zebra and Quagga')
})

it('shows unsaved words to whoever comes back to them while the deployment is away', async () => {
  const other = 'engineering/Other.md'
  data().knowledge.create({ kind: 'document', path: other, content: 'Other' }, person(1))
  // This row must be there before the outage, during which requests about knowledge fail.
  await row(other).waitFor()
  const outage = { path: /\/knowledge\//, times: 1000, answer: { status: 503 } }
  const endOutage = site.deployment.faults.add(outage)
  await page.keyboard.type(' Zebra')
  await row(other).click()
  await page.getByText('The file opens as soon as it can be read.').waitFor()
  await row(path).click()
  // The deployment still answers 503 here, so these words can come only from what the page has
  // kept.
  await page.getByText('The end. Zebra').waitFor()
  endOutage()
  await button('Edit').click()
  await button('Done editing').click()
  await expect.poll(() => stored().content).toBe(TEXT.replace('end.', 'end. Zebra'))
})

it('steps through the images of a folder, and comes back to the last one', async () => {
  const folder = 'engineering/Pictures'
  const { bytes } = data().knowledge.open('engineering/Lamp 2/Parts.webp', person(1)).node
  data().knowledge.create({ kind: 'folder', path: folder }, person(1))
  // Created in another order than they are shown in: A, b, c. The places 1 to 3 below follow the
  // names.
  for (const name of ['b.webp', 'A.webp', 'c.webp']) {
    const image = { kind: 'file', content_type: 'image/webp', bytes } as const
    data().knowledge.create({ ...image, path: `${folder}/${name}` }, person(1))
  }
  /** The image is there, not only on its way. */
  const shows = async (name: string, place: number) => {
    await page.getByRole('img', { name }).waitFor()
    await page.getByText(`${place} of 3`).waitFor()
  }
  await row(folder).click()
  await row(`${folder}/A.webp`).click()
  await shows('A.webp', 1)
  expect(await button('Previous image').isDisabled()).toBe(true)
  await button('Next image').click()
  await shows('b.webp', 2)
  await page.keyboard.press('ArrowRight')
  await shows('c.webp', 3)
  // A choice in the list moves the place too: the next arrow to the left has to lead from b to A.
  await row(`${folder}/b.webp`).click()
  await shows('b.webp', 2)
  await page.keyboard.press('ArrowLeft')
  await shows('A.webp', 1)
  await page.keyboard.press('ArrowRight')
  await shows('b.webp', 2)
  await button('Next image').click()
  await shows('c.webp', 3)
  await page.reload()
  await page.getByRole('img', { name: 'c.webp' }).waitFor()
})

it('cuts a long title, and none of the tools beside it', async () => {
  await button('Done editing').click()
  await page.setViewportSize({ width: 1100, height: 700 })
  // 33 characters five times make a title of 165, far too long for the room beside the tools.
  write(`# ${'A plan for everybody who travels '.repeat(5)}\n\nThe end.\n`)
  await page.getByRole('heading', { name: /^A plan/, level: 2 }).waitFor()
  // Asks what lies on top one pixel inside the left and the right edge of a tool, 9 pixels below
  // its upper one. For a tool at 900 that is 32 wide, these are the points 901 and 931. If
  // something covers the tool there, or it sticks out of the window, the answer is false.
  const isOnTop = (name: string) =>
    button(name).evaluate((tool) => {
      const { x, y, width } = tool.getBoundingClientRect()
      const { ownerDocument } = tool
      return [x + 1, x + width - 1].every((at) =>
        tool.contains(ownerDocument.elementFromPoint(at, y + 9)),
      )
    })
  expect(await Promise.all(['Edit', 'Print page', 'More options'].map(isOnTop))).toEqual([
    true,
    true,
    true,
  ])
})
