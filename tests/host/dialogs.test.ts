import { once } from 'node:events'
import { mkdir, writeFile } from 'node:fs/promises'
import { connect, Server, type AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { startHost, type TestHost } from './support'

let test: TestHost
let waitingPorts: Server[]
beforeAll(async () => {
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', 'unix:path=/nonexistent')
  const listen = vi.spyOn(Server.prototype, 'listen')
  test = await startHost()
  waitingPorts = listen.mock.contexts.filter(
    (server): server is Server => server instanceof Server && server.listening,
  )
  listen.mockRestore()
  vi.stubEnv('HOME', test.directory)
  await mkdir(join(test.directory, 'Reports'))
  await writeFile(join(test.directory, 'Reports/Q3.pdf'), '')
  await writeFile(join(test.directory, 'Reports/notes.txt'), '')
})
afterAll(async () => {
  await test.close()
  vi.unstubAllEnvs()
})

const question = {
  kind: 'warning',
  title: 'Recording in progress',
  message: 'A meeting recording is still running.',
  buttons: ['Stop & Quit', 'Cancel'],
  defaultButton: 1,
  cancelButton: 1,
} as const

it('answers with the chosen button, the default on Enter, the cancelling one on Escape', async () => {
  const answers = []
  for (const act of ['Stop & Quit', 'Enter', 'Escape']) {
    const answer = test.host.dialogs.showMessage({ ...question, cancelButton: 0 })
    await test.drive(question.title, async (page) => {
      if (act.includes(' ')) await page.getByText(act).click()
      // The dialog is gone before the key comes up again.
      else await page.keyboard.press(act).catch(() => {})
    })
    answers.push(await answer)
  }
  expect(answers).toEqual([0, 1, 0])
})

it('opens also when somebody holds every connection of the ports where new windows wait', async () => {
  const held = waitingPorts.flatMap((server) => {
    const { port, address } = server.address() as AddressInfo
    return Array.from({ length: server.maxConnections }, () => connect(port, address))
  })
  await Promise.all(held.map((socket) => once(socket, 'connect')))
  for (let round = 0; round < 3; round++) {
    const window = await test.openWindow()
    const answer = test.host.dialogs.showMessage(question, window)
    await test.drive(question.title, (page) => page.getByText('Cancel').click())
    expect(await answer).toBe(1)
    window.close()
  }
  for (const socket of held) socket.destroy()
})

it('counts as cancelled when the dialog or its window closes', async () => {
  const window = await test.openWindow()
  const answer = test.host.dialogs.showMessage(question, window)
  await test.drive(question.title, () => Promise.resolve(window.close()))
  expect(await answer).toBe(1)
})

it('follows the theme of the pages', async () => {
  const window = await test.openWindow()
  await test.run(
    window,
    `void (() => {
      document.body.style.background = 'rgb(21, 22, 20)'
      document.documentElement.dataset.theme = 'dark'
    })()`,
  )
  // The page's word about its colour comes before this answer.
  await test.run(window, 'new Promise((resolve) => setTimeout(resolve))')
  const answer = test.host.dialogs.showMessage(question, window)
  const scheme = await test.drive(question.title, (page) =>
    page.evaluate('getComputedStyle(document.documentElement).colorScheme'),
  )
  expect(scheme).toBe('dark')
  window.close()
  await answer
})

it('finds files without a desktop that has a dialog for them', async () => {
  const { dialogs } = test.host
  const filters = [{ name: 'PDF', extensions: ['pdf'] }]

  const opened = dialogs.openFile({ title: 'Choose a report', filters })
  await test.drive('Choose a report', async (page) => {
    await page.getByText('Reports').click()
    await expect.poll(() => page.locator('li').allTextContents()).toEqual(['Q3.pdf'])
    await page.getByText('Q3.pdf').click()
    await page.getByText('Open', { exact: true }).click()
  })
  expect(await opened).toBe(join(test.directory, 'Reports/Q3.pdf'))

  const saved = dialogs.saveFile({ title: 'Export PDF', proposedName: 'Q3.pdf', filters })
  await test.drive('Export PDF', async (page) => {
    await page.getByText('Reports').click()
    await page.getByText('notes.txt').waitFor()
    await page.getByText('Save', { exact: true }).click()
    await page.getByText('This name is taken.').waitFor()
    await page.getByText('Replace', { exact: true }).click()
  })
  expect(await saved).toBe(join(test.directory, 'Reports/Q3.pdf'))
})
