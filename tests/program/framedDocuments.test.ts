import { once } from 'node:events'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { basename, join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest'
import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import { drawing } from '../support/drawing'
import { pdfShown } from '../support/browser'
import { signIn } from '../support/signIn'
import { createUser, type RunningProgram, type UserOfProgram } from './runProgram'

let deployment: SampleDeployment
let user: UserOfProgram
let program: RunningProgram
let page: Page
let neighbour: Server
const requests: string[] = []

beforeAll(async () => {
  neighbour = createServer((request, response) => {
    requests.push(`${request.method} ${request.url}`)
    response.end()
  }).listen(0, '127.0.0.1')
  neighbour.on('clientError', ({ message }, socket) => {
    if (message.startsWith('Parse Error')) requests.push('something else')
    socket.destroy()
  })
  await once(neighbour, 'listening')
  deployment = await createSampleDeployment()
  user = await createUser()
  program = await user.run(`--deployment=${deployment.origin}`)
  page = program.page
  await signIn(page)
})
afterAll(async () => {
  await user.close()
  await deployment.close()
  neighbour.close()
})

const addressOf = (server: Server) => `http://127.0.0.1:${(server.address() as AddressInfo).port}`

async function openDocument(name: string, html: string) {
  const path = `company/${name}.html`
  const put = await fetch(`${deployment.origin}/_test/documents`, {
    method: 'PUT',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ as: 'tomas@northlight.example', path, content: html }),
  })
  expect(put.status).toBe(204)
  const before = await page.$('.stored-page')
  await openFile(path)
  // Whoever waits in a frame that goes is told that the page has closed.
  await before?.waitForElementState('hidden')
  return page.frameLocator('.stored-page')
}

async function openFile(path: string) {
  // The keyboard may still be in the document before.
  await page.evaluate('document.activeElement.blur()')
  await page.keyboard.press('Control+k')
  await page.keyboard.type(basename(path, '.html'))
  await page.getByText(path).first().click()
}

it('shows a document that lives by itself, and survives loading itself anew', async () => {
  const board = await openDocument(
    'Sales board',
    `<title>Board</title><p id="program"></p><button onclick="location.reload()">Again</button>
    <script>
      const loads = 1 // A second document in the same window could not declare it again.
      try { program.textContent = parent.document.title } catch { program.textContent = 'closed' }
      document.write('<p>' + [origin, document.compatMode, localStorage.length] + '</p>')
    </script>`,
  )
  await board.getByText('null,CSS1Compat,0').waitFor()
  expect(await board.locator('#program').textContent()).toBe('closed')
  await board.getByText('Again').evaluate((button) => Object.assign(button, { textContent: 'Old' }))
  await board.getByText('Old').click()
  await board.getByText('Again').waitFor()
  await board.getByText('null,CSS1Compat,0').waitFor()
})

it('gives each document one process, however many frames stand in it', async () => {
  const browser = await page.context().browser()?.newBrowserCDPSession()
  const countProcesses = async () =>
    (await browser?.send('SystemInfo.getProcessInfo'))?.processInfo.filter(
      ({ type }) => type === 'renderer',
    ).length ?? 0
  const plain = await openDocument('One frame', '<p>Alone</p>')
  await plain.getByText('Alone').waitFor()
  const before = await countProcesses()
  const frames = '<iframe src="data:text/html,Inner"></iframe>'.repeat(12)
  const full = await openDocument('Many frames', `<p>Together</p>${frames}`)
  await full.locator('iframe').last().contentFrame().getByText('Inner').waitFor()
  // The page begins to keep two ready, and the browser ends another late.
  expect(await countProcesses()).toBeLessThanOrEqual(before + 3)
})

it('lets a document reach no neighbour, whichever way it tries', async () => {
  const address = addressOf(neighbour)
  const trap = await openDocument(
    'Trap',
    `<h1>Trap</h1><img src="${address}/image"><link rel="prefetch" href="${address}/prefetch">
    <iframe src="${address}/frame"></iframe><iframe name="inner"></iframe>
    <form method="post" action="${address}/form" target="inner"></form>
    <script type="module">
      document.forms[0].submit()
      navigator.sendBeacon('${address}/beacon')
      const urls = '${address.replace('http://', 'turn:')}?transport=tcp'
      const call = new RTCPeerConnection({ iceServers: [{ urls, username: 'a', credential: 'b' }] })
      call.createDataChannel('any')
      await call.setLocalDescription(await call.createOffer())
      await fetch('${address}/fetch', { mode: 'no-cors' }).catch(() => null)
      document.querySelector('h1').textContent = 'Tried'
      onmessage = ({ data }) => { if (data === 'Leave') location.href = '${address}/left' }
    </script>`,
  )
  await trap.getByText('Tried').waitFor()
  await page.evaluate(
    `document.querySelector('.stored-page').contentWindow.postMessage('Leave', '*')`,
  )
  // Whatever stands there then is the browser's.
  await trap.getByText('Tried').waitFor({ state: 'detached' })
  await page.waitForTimeout(1000)
  expect(requests).toEqual([])
})

it('lets no document take the keyboard from whoever writes beside it', async () => {
  await openDocument(
    'Thief',
    `<input><script>setInterval(() => document.querySelector('input').focus(), 20)</script>`,
  )
  // Whatever looks into the frame would count as somebody's click there.
  await page.locator('[data-frame-loaded][title="Thief"]').waitFor()
  const message = page.getByRole('textbox', { name: 'Ask Loomwell' })
  await message.click()
  await page.keyboard.type('secret', { delay: 50 })
  expect(await message.inputValue()).toBe('secret')
  await message.fill('')
})

const flood = (script: string) =>
  `<p>Quiet</p><script>setTimeout(() => setInterval(() => { ${script} }, 1), 500)</script>`

async function expectGivenUp(name: string, html: string) {
  await openDocument(`Too many ${name}`, html)
  await page.getByText('This page is too complex to show').waitFor()
}

/** Another document doesn't wait for the one that was given up. */
async function expectNext(name: string) {
  const next = await openDocument(`After ${name}`, '<p>Quick</p>')
  await next.getByText('Quick').waitFor({ timeout: 10_000 })
}

it.each([
  ['messages', flood(`for (let i = 0; i < 20000; i++) parent.postMessage(i, '*')`)],
  // To be read they take ten times as long as to be sent: the window falls behind on any machine.
  ['megabytes', flood(`parent.postMessage((window.all ??= new Set(Array(1e6).keys())), '*')`)],
])('says so in place of a document with more %s than its window can take', async (name, html) => {
  await expectGivenUp(name, html)
  await expectNext(name)
})

it.each([
  ['shapes', drawing(9)],
  ['steps', '<script>for (;;);</script>'],
])('says so in place of a document with more %s than its window can take', async (name, html) => {
  // The document keeps the processor busy for as long as people wait for it.
  const slowDown = await speedUpClock()
  try {
    await expectGivenUp(name, html)
  } finally {
    await slowDown()
  }
  await expectNext(name)
})

/** Until the returned function is called, for the window and not for what it frames. */
async function speedUpClock() {
  const setTimeout = await page.evaluateHandle('setTimeout')
  await page.evaluate(
    'setTimeout = ((wait) => (run, ms, ...rest) => wait(run, ms / 8, ...rest))(setTimeout)',
  )
  return () => setTimeout.evaluate((real) => void Object.assign(globalThis, { setTimeout: real }))
}

it('says so in place of a picture that nobody could draw, and saves it', async () => {
  const [maria] = deployment.data.people
  if (!maria) throw new Error('Nobody works here.')
  const { node } = deployment.data.knowledge.open('engineering/Lamp 2/Parts.webp', maria)
  Object.assign(node, { bytes: Buffer.from(drawing(9)), content_type: 'image/svg+xml' })
  await openFile('engineering/Lamp 2/What changed.md')
  await page.getByText('This picture is too complex to show').waitFor()
  await openFile('engineering/Lamp 2/Parts.webp')
  await page.getByText('People kept the first lamp').waitFor({ state: 'detached' })
  await page.getByText('This picture is too complex to show').waitFor()
  await page.getByRole('button', { name: 'Save file' }).click()
  const dialog = await program.findWindow('Save file')
  expect(await dialog.locator('input').inputValue()).toBe('Parts.webp')
  await dialog.close()
})

async function openLetter(signature: string) {
  await page.evaluate('document.activeElement.blur()')
  await page.getByRole('button', { name: 'New chat' }).first().click()
  await page.getByRole('textbox', { name: 'Ask Loomwell' }).fill('Write an e-mail to the resellers')
  await page.keyboard.press('Enter')
  await page.getByRole('textbox', { name: 'Email body' }).waitFor()
  for (const draft of deployment.data.emailDrafts) {
    draft.revision += 1
    draft.signaturePreviewHtml = signature
  }
  await page.getByRole('button', { name: 'Close email composer' }).click()
  await page.getByRole('button', { name: 'Open composer' }).last().click()
  return page.getByTitle('Read-only email signature')
}

it('shows a letter as high as it is, with the pictures of its deployment and of no neighbour', async () => {
  deployment.settings.logo = '<svg xmlns="http://www.w3.org/2000/svg" width="30" height="170"/>'
  const letter = await openLetter(`<body style="margin:0">
    <script>parent.postMessage({ type: 'lw:height', height: 999 }, '*')</script>
    <img style="display:block" src="${deployment.origin}/branding/logo.svg">
    <img src="${addressOf(neighbour)}/signature" onerror="this.height = 999">
    <iframe src="${addressOf(neighbour)}/frame"></iframe>
    <meta http-equiv="refresh" content="0;url=${addressOf(neighbour)}/away">`)
  await expect.poll(async () => (await letter.boundingBox())?.height).toBeGreaterThan(170)
  await page.waitForTimeout(1000)
  expect((await letter.boundingBox())?.height).toBeLessThan(999)
  expect(requests).toEqual([])
})

it('leaves the keyboard to whoever answers a letter with a drawing that nobody could finish', async () => {
  await openLetter(`<p style="color:red">Regards</p>${drawing(9)}`)
  const body = page.getByRole('textbox', { name: 'Email body' })
  await body.click()
  await page.waitForTimeout(1000)
  await page.keyboard.type('Still here')
  await body.getByText('Still here').waitFor({ timeout: 5000 })
  await page.getByText('This signature is too complex to show').waitFor()
})

it('says so below a letter with pictures that nobody could draw, and saves them one after the other', async () => {
  deployment.settings.logo = drawing(9)
  const logo = `${deployment.origin}/branding/logo.svg`
  await openLetter(`<img src="${logo}"><img src="${logo}#again"><img src="${logo}?small">`)
  await page.getByText('A picture is too complex to show').waitFor()
  deployment.settings.logo = null
  const next = program.findWindow('Save file')
  await page.getByRole('button', { name: 'Save file' }).press('Enter')
  const dialog = await next
  expect(await dialog.locator('input').inputValue()).toBe('Picture 1.svg')
  await dialog.close()
})

it('runs no script that got into its own page as text', async () => {
  const ran = await page.evaluate(`new Promise((resolve) => {
    globalThis.taken = () => resolve('ran')
    addEventListener('securitypolicyviolation', ({ violatedDirective }) => resolve(violatedDirective))
    document.body.insertAdjacentHTML('beforeend', '<img src="data:," onerror="taken()">')
  })`)
  expect(ran).toBe('script-src-attr')
})

it('hands on no answer of a provider that a link brings', async () => {
  await page.goto('http://app.loomwell.localhost/oauth/google/callback?code=a&state=b')
  await page.getByRole('textbox', { name: 'Ask Loomwell' }).waitFor()
  const sent = deployment.traffic.requests.filter(({ path }) => path.includes('google'))
  expect(sent).toEqual([])
})

it('shows a PDF under its own name', async () => {
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Certificate')
  await page.getByText('Certificate.pdf').first().waitFor()
  await page.evaluate(`void setTimeout(() => {
    const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true })
    document.activeElement.dispatchEvent(enter)
  }, 1000)`)
  await program.release()
  onTestFinished(async () => {
    page = await program.takeHold()
  })
  await pdfShown(join(user.dataDirectory, 'browser'), 'Certificate.pdf')
})
