import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { beginForTests } from '../support/endings'
import { signIn } from '../support/signIn'
import { createUser, type RunningProgram, type UserOfProgram } from './runProgram'

let deployment: SampleDeployment
let user: UserOfProgram
/** A test that ends it starts it again. */
let program: RunningProgram
beforeAll(async () => {
  deployment = await createSampleDeployment()
})
afterAll(() => deployment.close())

async function begin() {
  user = await createUser()
  program = await user.run(`--deployment=${deployment.origin}`)
  await signIn(program.page)
}
beginForTests(begin, () => user.close())

const composer = () => program.page.getByRole('textbox', { name: 'Ask Loomwell' })
const openPage = (path: string) => program.page.evaluate(`void (location.hash = '${path}')`)

const emailBody = () => program.page.getByRole('textbox', { name: 'Email body' })

it('keeps what was written in an e-mail without a connection, although the program is killed', async () => {
  const { page } = program
  await openPage('/chat')
  await composer().fill('Write an e-mail')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Open composer' }).click()
  const file = { name: 'Prices.pdf', mimeType: 'application/pdf', buffer: Buffer.alloc(3000) }
  await page.locator('.email-composer input[type=file]').setInputFiles(file)
  await page.getByText('3 KB').waitFor()

  await deployment.goDown()
  try {
    await emailBody().click()
    await page.keyboard.press('Control+a')
    await page.keyboard.type('Written on a train')
    await page.getByText('Loomwell could not reach the email draft service.').waitFor()
    const kept = () => readFile(join(user.dataDirectory, 'drafts.json'), 'utf8')
    await vi.waitFor(async () => expect(await kept()).toContain('Written on a train'))
    await program.kill()
  } finally {
    await deployment.comeBack()
  }

  program = await user.run()
  await program.page.locator('.conversation-title').first().click()
  await program.page.getByRole('button', { name: 'Open composer' }).click()
  await emailBody().getByText('Written on a train').waitFor()
  await vi.waitFor(() =>
    expect(deployment.data.emailDrafts[0]?.bodyMarkdown.trim()).toBe('Written on a train'),
  )
})

async function openStep(step: string) {
  const { page } = program
  await openPage('/workflows')
  await page.getByRole('link', { name: 'File supplier invoices', exact: true }).click()
  await page.getByRole('button', { name: `Select ${step}` }).focus()
  await page.keyboard.press('Enter')
  return page.getByLabel('Label')
}

it('keeps the last word typed into a step, although the program ends at once', async () => {
  const label = await openStep('Find new invoices')
  await label.fill('First words')
  await label.fill('Last words')
  await program.quit()

  program = await user.run()
  await composer().waitFor()
  expect(await (await openStep('Last words')).inputValue()).toBe('Last words')
})

const BOARD = `<!doctype html>
<html lang=en>
<head>
<title>Samples</title>
<style>
body { font: 15px/1.6 system-ui, sans-serif; margin: 2rem auto; max-width: 46rem; color: #1f1e1b }
.board { display: grid; grid-template-columns: repeat(3, 1fr); gap: 16px }
h2 { font-size: 14px; border-bottom: 2px solid #1f6f5c; padding-bottom: 6px }
.card { border: 1px solid #e6e3dc; border-radius: 10px; padding: 10px 12px; margin: 8px 0; cursor: grab }
</style>
</head>
<body>
<main data-sync-root>
  <h1 contenteditable>Samples</h1>
  <p id="memo" contenteditable>Move a card when something arrives &mdash; everybody sees it.</p>
  <p>Now <time id="clock">0</time></p>
  <div class="board">
    <section><h2>Packed</h2>
      <div class="card" draggable="true" id="porto">Lumo, Porto</div>
      <div class="card" draggable="true" id="madrid">Casa Clara, Madrid</div>
    </section>
    <section id="way"><h2>On the way</h2>
      <div class="card" draggable="true" id="malmo">Ljus &amp; Form, Malm&ouml;</div>
    </section>
    <section><h2>Arrived</h2>
      <label><input type="checkbox"> Ume&aring; has it</label>
    </section>
  </div>
  <img id="box" src='IMAGE'>
  <img id="near" src=Box.webp>
</main>
<script>
let dragged
addEventListener('dragstart', e => { dragged = e.target })
document.querySelectorAll('section').forEach(s => {
  s.addEventListener('dragover', e => e.preventDefault())
  s.addEventListener('drop', e => { e.preventDefault(); s.append(dragged) })
})
setInterval(() => { clock.textContent = new Date().toLocaleTimeString() }, 200)
</script>
</body>
</html>
`

it('keeps what is done in a page, and nothing else changes', async () => {
  const [maria] = deployment.data.people
  if (!maria) throw new Error('Nobody works here.')
  const { node } = deployment.data.knowledge.open('brand/Packaging/Samples.html', maria)
  const write = (content: string, id = maria.id) =>
    deployment.data.knowledge.commit(node, content, { id, label: id })
  const [image = ''] = /loomwell-image:[\w-]+/.exec(node.content) ?? []
  const html = BOARD.replace('IMAGE', image)
  write(html)
  node.live_sync = false
  const { page } = program
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Samples')
  await page.getByText('brand/Packaging/Samples.html').first().click()
  const board = page.frameLocator('.swapped-frame > iframe:last-child')
  await board.locator('#memo').waitFor()
  for (const id of ['#box', '#near']) {
    const width = () => board.locator(id).evaluate((shown) => Reflect.get(shown, 'naturalWidth'))
    await expect.poll(width).toBe(1200)
  }
  await page.waitForTimeout(3000)
  expect(node.content).toBe(html)

  // Without live sync.
  await board.locator('input').click()
  await page.getByText('Unsaved changes').waitFor()
  await page.waitForTimeout(1500)
  expect(node.content).toBe(html)
  await page.getByRole('button', { name: 'Save now' }).click()
  await page.getByText('Saved just now').waitFor()
  let wanted = html.replace('type="checkbox"', 'type="checkbox" checked')
  expect(node.content).toBe(wanted)

  await page.getByRole('button', { name: 'Turn on auto-sync' }).click()
  await board.locator('#porto').dragTo(board.locator('#way'))
  await expect.poll(() => node.content.indexOf('Porto') > node.content.indexOf('Malm')).toBe(true)
  const card = '<div class="card" draggable="true" id="porto">Lumo, Porto</div>'
  wanted = wanted
    .replace(`      ${card}\n`, '      \n')
    .replace('Malm&ouml;</div>\n    </section>', `Malm&ouml;</div>\n    ${card}</section>`)
  expect(node.content).toBe(wanted)

  // An agent writes the head while somebody types.
  await board.locator('#memo').click()
  await page.keyboard.press('Control+End')
  const words = ' One two three four five six seven eight nine ten.'
  let isWritten = false
  for (const letter of words) {
    await page.keyboard.type(letter)
    await page.waitForTimeout(60)
    if (letter === 'f' && !isWritten) {
      isWritten = true
      write(node.content.replace('#1f6f5c; padding', '#b3392f; padding'), 'agent')
    }
  }
  wanted = wanted
    .replace('#1f6f5c; padding', '#b3392f; padding')
    .replace('sees it.', `sees it.${words}`)
  await expect.poll(() => node.content, { timeout: 5000 }).toBe(wanted)
  // The new head is shown once the field is left, and not for another one.
  await board.locator('h2').first().click()
  const colour = () =>
    board
      .locator('h2')
      .first()
      .evaluate((heading) => Reflect.get(globalThis, 'getComputedStyle')(heading).borderBottomColor)
  await expect.poll(colour).toBe('rgb(179, 57, 47)')
})
