import { afterAll, beforeAll, expect, test } from 'vitest'
import { signIn } from '../support/signIn'
import { openWebSite, type WebSite } from './webPage'

let site: WebSite

beforeAll(async () => {
  site = await openWebSite()
})
afterAll(() => site.close())

const BOARD = `<!-- <head> --><title>Board</title>
  <p id="storage"></p><p id="program"></p><a href="https://loomwell.example/">Out</a> <a href="other.html">Beside</a>
  <script>
    localStorage.setItem('count', 1)
    storage.textContent = 'kept ' + localStorage.getItem('count')
    try { program.textContent = parent.document.title } catch { program.textContent = 'closed' }
  </script>`

test('a stored page runs by itself, without a way into the program', async () => {
  const { people, knowledge } = site.deployment.data
  const [maria] = people
  if (!maria) throw new Error('Nobody works here.')
  const { node } = knowledge.open('company/Launch board.html', maria)
  knowledge.commit(node, BOARD, { id: maria.id, label: maria.email })

  const page = await site.visit()
  await signIn(page)
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Launch board')
  await page.getByText('company/Launch board.html').first().click()
  const board = page.frameLocator('.stored-page')
  await board.getByText('kept 1').waitFor()
  expect(await board.locator('#program').textContent()).toBe('closed')

  await board.getByText('Beside').click()
  const outside = page.waitForEvent('popup')
  await board.getByText('Out').click()
  await outside
  expect(await board.getByText('kept 1').count()).toBe(1)
})
