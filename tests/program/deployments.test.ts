import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { beginForTests } from '../support/endings'
import { signIn, switchTo } from '../support/signIn'
import { createUser, roster, type RunningProgram, type UserOfProgram } from './runProgram'

const EMAIL = 'maria@northlight.example'
const INVITES = '/v1/admin/invites'

let northlight: SampleDeployment
let harbour: SampleDeployment
/** Maria has not been there yet. */
let lakeside: SampleDeployment
let user: UserOfProgram
let program: RunningProgram
let page: Page
beforeAll(async () => {
  ;[northlight, harbour, lakeside] = await Promise.all([
    createSampleDeployment(),
    createSampleDeployment({ name: 'Harbour' }),
    createSampleDeployment({ name: 'Lakeside' }),
  ])
  for (const notification of inbox().of(maria())) notification.read_at = notification.created_at
  const { roles } = northlight.data.access
  roles.find(({ name }) => name === 'Super Admin')?.members.push(maria().id)
})
afterAll(() => Promise.all([northlight.close(), harbour.close(), lakeside.close()]))

/** Starts the program as somebody who has never used it, and connects it. */
async function begin() {
  user = await createUser()
  program = await user.run()
  page = program.page
  await page.getByLabel('Loomwell URL').fill(northlight.origin)
  await page.getByRole('button', { name: 'Continue' }).click()
  await signIn(page)
}
beginForTests(begin, () => user.close())

beforeEach(async () => {
  await page.evaluate("void (location.hash = '/chat')")
  await composer().waitFor()
})

const inbox = () => northlight.data.inbox
const maria = () => northlight.data.personWithEmail(EMAIL) ?? expect.unreachable()
const composer = () => page.getByRole('textbox', { name: 'Ask Loomwell' })
const reader = () => page.getByRole('complementary', { name: 'Document reader' })
const press = (name: string | RegExp) => page.getByRole('button', { name }).first().click()
const choose = (name: string) => page.getByRole('menuitem', { name }).click()

const showsDraft = (text: string) =>
  vi.waitFor(async () => expect(await composer().inputValue()).toBe(text))

/** The workspace has taken the place of a screen. */
const gone = (heading: string) =>
  page.getByRole('heading', { name: heading }).waitFor({ state: 'detached' })

it('finds the session again when the deployment comes back', async () => {
  const kept = await page.evaluate<string[]>('Object.keys(localStorage)')
  expect(kept).not.toContain('loomwell.auth.v1')
  await program.quit()

  await northlight.goDown()
  try {
    program = await user.run()
    page = program.page
    await page.getByText('Checking your session').waitFor()
    await page.getByRole('button', { name: 'Back from connecting' }).click()
    await page.getByText('Your saved session is still here.').waitFor()
    // The program remembers whose address it is.
    await page.getByText(northlight.settings.name, { exact: true }).waitFor()
  } finally {
    await northlight.comeBack()
  }
  await page.getByRole('button', { name: 'Try again' }).click()
  await gone('Unable to connect')
  await gone('Checking your session')
  expect((await roster(page)).activeIdentity?.email).toBe(EMAIL)
})

it('keeps what somebody has begun on each deployment, also when one of them ends their sign-in', async () => {
  await composer().fill('Ask Ines about the plug')
  await page.keyboard.press('Control+k')
  await page.keyboard.type('launch plan')
  await page.getByRole('option', { name: 'Launch plan.md' }).first().click()
  await reader().waitFor()

  await switchTo(page, harbour)
  await showsDraft('')
  expect(await reader().count()).toBe(0)
  await composer().fill('Ships in March')

  await switchTo(page, northlight)
  await showsDraft('Ask Ines about the plug')
  await reader().waitFor()

  const [maria] = harbour.data.people
  harbour.sessions.revokeUser(maria?.id ?? '')
  await switchTo(page, harbour)
  await page.getByRole('heading', { name: 'Welcome back' }).waitFor()
  await signIn(page)
  await showsDraft('Ships in March')
  await composer().fill('')
  await switchTo(page, northlight)
})

it('invites nobody elsewhere when the administrator switches in the middle, and keeps the others', async () => {
  const addresses = page.getByLabel('Invite email addresses')
  const openInvitations = async () => {
    await press(/^Account menu/)
    await choose('Admin')
    await page.getByRole('tab', { name: 'Invitations' }).click()
  }
  const people = Array.from({ length: 20 }, (_, index) => `person-${index}@guests.example`)
  await openInvitations()
  await addresses.fill(people.join('\n'))
  northlight.faults.add({ method: 'POST', path: INVITES, times: 3 })
  const release = northlight.faults.hold({ method: 'POST', path: INVITES })
  await press('Send invites')
  await expect.poll(() => northlight.traffic.to('POST', INVITES).length).toBe(4)
  await switchTo(page, harbour)
  await composer().waitFor()
  release()

  await switchTo(page, northlight)
  await composer().waitFor()
  await openInvitations()
  await expect.poll(() => addresses.inputValue()).toBe(people.slice(3).join(', '))
  await press('Send invites')
  await page.getByText('17 invites sent.').waitFor()
  expect(northlight.data.invites.map(({ invited_email }) => invited_email)).toEqual(people)
  expect(harbour.traffic.to('POST', INVITES)).toEqual([])
})

it('lets go of the sessions that somebody has left, however often they switch', async () => {
  const tools = await page.context().newCDPSession(page)
  /** Their listeners would tell less: what a page loads late brings some, too. */
  async function heldSessions(): Promise<unknown> {
    const { result: kind } = await tools.send('Runtime.evaluate', {
      expression: 'Object.prototype',
    })
    const { objects } = await tools.send('Runtime.queryObjects', {
      prototypeObjectId: kind.objectId ?? '',
      objectGroup: 'held',
    })
    const { result: count } = await tools.send('Runtime.callFunctionOn', {
      objectId: objects.objectId,
      functionDeclaration: `function () {
        const names = ['apiBase', 'userId', 'signal']
        return this.filter((held) => names.every((name) => Object.hasOwn(held, name))).length
      }`,
    })
    // The tools would hold them, too.
    await tools.send('Runtime.releaseObjectGroup', { objectGroup: 'held' })
    return count.value
  }
  await composer().fill('Ask Ines about the plug')
  for (let times = 0; times < 4; times += 1) {
    await switchTo(page, harbour)
    await showsDraft('')
    await switchTo(page, northlight)
    await showsDraft('Ask Ines about the plug')
  }
  await expect.poll(heldSessions).toBe(1)
})

it('adds no deployment that is not there, and leads back from it', async () => {
  const { instances } = await roster(page)
  await press('Switch deployment')
  await choose('Add Deployment')
  await page.keyboard.type('http://127.0.0.1:9')
  await page.keyboard.press('Enter')
  await page.getByText('Server could not be found or reached.').waitFor()
  await page.keyboard.press('ControlOrMeta+A')
  await page.keyboard.type(northlight.origin)
  await page.keyboard.press('Enter')
  await composer().waitFor()
  expect((await roster(page)).instances).toEqual(instances)
})

it('shows where something new waits among several deployments, and goes there', async () => {
  await switchTo(page, harbour)
  inbox().send(maria(), maria(), { body: 'The third plug passed.' })
  await press('Switch deployment')
  const other = page.getByRole('menuitem', { name: 'Northlight' })
  await other.getByLabel('Unread notifications').waitFor()
  await other.click()
  await page.getByRole('button', { name: 'Inbox, 1 unread' }).waitFor()
})

it('closes the administration of a deployment that is no longer shown', async () => {
  await press(/^Account menu/)
  await choose('Admin')
  const administration = page.getByRole('region', { name: 'Admin settings' })
  await administration.waitFor()
  await switchTo(page, harbour)
  await administration.waitFor({ state: 'detached' })
  await switchTo(page, northlight)
})

it('adds a deployment, and leaves it only when somebody presses Enter twice', async () => {
  const activeName = async () => {
    const { instances, activeId } = await roster(page)
    return instances.find(({ id }) => id === activeId)?.displayName
  }
  await page.keyboard.press('Control+k')
  await page.keyboard.type('add deployment')
  await page.keyboard.press('Enter')
  await page.getByLabel('Loomwell URL').fill(lakeside.origin)
  await page.keyboard.press('Enter')
  await signIn(page)
  await expect.poll(activeName).toBe('Lakeside')

  await page.keyboard.press('Control+k')
  await page.keyboard.type('northlight')
  // These rows come last: afterwards the arrow keys lead where they are meant to.
  await page.getByRole('group', { name: 'Contents' }).getByRole('option').first().waitFor()
  const question = page.getByRole('option').getByText('Press Enter again to switch')
  await page.keyboard.down('Enter')
  await question.waitFor()
  // Held down, the key is no second answer, and another row takes the question back.
  await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  expect(await question.count()).toBe(1)
  await page.keyboard.press('ArrowDown')
  expect(await question.count()).toBe(0)
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  await expect.poll(activeName).toBe('Northlight')
})
