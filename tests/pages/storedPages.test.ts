/*
 * Checks how HTML files of the workspace run when they are shown in a frame: apart from the
 * program, but with its images and its keyboard shortcut. Each test first commits new content to
 * the same stored file with `write`, then opens it with `showBoard`, which returns the page and a
 * locator into the frame. What happened inside is read from the text and the images of the frame.
 */
import { expect, test } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()

const PATH = 'company/Launch board.html'
/**
 * Reports on itself in two paragraphs, which the script reaches by their ids. Reading the document
 * of the parent throws when the frame has another origin, and 'closed' then tells that there was
 * no way in. The first tag stands in a comment, so it is not a real head.
 */
const BOARD = `<!-- <head> --><title>Board</title>
  <p id="storage"></p><p id="program"></p><a href="https://loomwell.example/">Out</a> <a href="other.html">Beside</a>
  <script>
    localStorage.setItem('count', 1)
    storage.textContent = 'kept ' + localStorage.getItem('count')
    try { program.textContent = parent.document.title } catch { program.textContent = 'closed' }
  </script>`

function open(path: string) {
  const { people, knowledge } = site.deployment.data
  const [maria] = people
  if (!maria) throw new Error('Nobody works here.')
  return knowledge.open(path, maria).node
}
/**
 * Commits as an agent, while the node is looked up with the rights of a person.
 */
const write = (content: string) =>
  site.deployment.data.knowledge.commit(open(PATH), content, { id: 'agent', label: 'Agent' })

async function showBoard() {
  const page = await site.enter()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Launch board')
  await page.getByText(PATH).first().click()
  return { page, board: page.frameLocator('.stored-page') }
}

test('a stored page runs by itself, without a way into the program', async () => {
  write(BOARD)
  const { page, board } = await showBoard()
  await board.getByText('kept 1').waitFor()
  expect(await board.locator('#program').textContent()).toBe('closed')

  await board.getByText('Beside').click()
  const outside = page.waitForEvent('popup')
  await board.getByText('Out').click()
  await outside
  // Neither link may replace the board: the one beside it leads nowhere, the one outside opens a
  // window of its own.
  expect(await board.getByText('kept 1').count()).toBe(1)
})

test('a page shows images of the workspace, also those that its scripts add, and waits for none', async () => {
  const box = open('brand/Packaging/Box.webp')
  const parts = open('engineering/Lamp 2/Parts.webp')
  // Leaves requests for this one image unanswered until `release` is called.
  const release = site.deployment.faults.hold({ path: new RegExp(parts.id) })
  write(`<h1>Lamps</h1>
    <img id="box" src="loomwell-image:${box.id}"><img id="slow" src="loomwell-image:${parts.id}">
    <img src="Gone.png" onerror="this.replaceWith('Nothing there')"><p id="list"></p>
    <script>list.innerHTML = '<img id="added" src="loomwell-image:${box.id}">'</script>`)
  const { page, board } = await showBoard()
  const widthOf = (id: string) =>
    board.locator(id).evaluate((image) => Reflect.get(image, 'naturalWidth'))
  await page.locator('.stored-page[data-frame-loaded]').waitFor()
  // The frame counts as loaded while the slow image is still held, so its natural width is 0. The
  // image that the script added is as wide as the one in the markup.
  expect(await Promise.all(['#box', '#added', '#slow'].map(widthOf))).toEqual([1200, 1200, 0])
  await board.getByText('Nothing there').waitFor()
  release()
  await expect.poll(() => widthOf('#slow')).toBeGreaterThan(0)
})

test('Ctrl+K finds the way out of a page, also on a Russian keyboard', async () => {
  write('<button>Count</button>')
  const { page, board } = await showBoard()
  // Moves the focus into the frame, where the key press then has to be noticed.
  await board.getByText('Count').click()
  // The character is Russian, but 75 is the key code of K, and modifier 2 is Ctrl in the DevTools
  // protocol. A shortcut that compared the character alone would miss it.
  const key = { key: 'л', windowsVirtualKeyCode: 75, modifiers: 2 }
  const keyboard = await page.context().newCDPSession(page)
  await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key })
  await page.getByRole('dialog', { name: 'Command palette' }).waitFor()
})
