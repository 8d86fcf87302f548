/*
 * Goes through the ways into the workspace and out of it: password, provider, registration,
 * forgotten password and logging out. `site.visit` gives a page that still has to sign in,
 * `site.enter` one that is already in the workspace. Codes are read from the mail of the
 * deployment, so a page must have asked for one before `lastCode` is of use. The tests share one
 * `site`, and those that change its settings or faults set them back at their end.
 */
import { SAMPLE_PASSWORD } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { authWindowTargetSize } from '../../src/shared/mainWindowSizes'
import { awaitedKilobytes } from '../support/loadedScripts'
import { signIn } from '../support/signIn'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()

const press = (page: Page, name: string) => page.getByRole('button', { name }).click()
const workspace = (page: Page) => page.getByRole('button', { name: 'Account menu' }).waitFor()
const lastCode = (email: string) => site.deployment.mail.lastCode(email) ?? ''

/**
 * Fills the fields in the order in which they are written. The labels have to match exactly, since
 * 'New password' is also a part of 'Confirm new password'.
 */
async function fill(page: Page, fields: Record<string, string>) {
  for (const [label, value] of Object.entries(fields)) {
    await page.getByLabel(label, { exact: true }).fill(value)
  }
}

/** Into whichever field has the focus. */
async function paste(page: Page, text: string) {
  // `JSON.stringify` turns the text into a literal, so quotes in it can't break the script. The
  // paste then goes through the real clipboard and the real shortcut, as a person's would.
  await page.evaluate(`navigator.clipboard.writeText(${JSON.stringify(text)})`)
  await page.keyboard.press('ControlOrMeta+V')
}

async function logOut(page: Page) {
  await press(page, 'Account menu')
  await page.getByRole('menuitem', { name: 'Log out' }).click()
  // The menu item only asks; the button of the same name in the dialog confirms. Waiting for the
  // address field makes sure that the sign-in page is back before a test goes on.
  await page.getByRole('dialog').getByRole('button', { name: 'Log out', exact: true }).click()
  await page.getByLabel('Loomwell URL').waitFor()
}

async function register(page: Page, email: string) {
  await press(page, 'Create an account')
  await fill(page, { 'Full name': 'Noor Haddad', Email: email, Password: 'lamp-2026!' })
  await press(page, 'Create account')
}

it('leaves the workspace for later: signing in takes at most 175 KB of scripts', async () => {
  const page = await site.visit()
  const kilobytes = await awaitedKilobytes(page)
  // A measurement that found no scripts would otherwise pass as a very small page.
  expect(kilobytes).toBeGreaterThan(0)
  expect(kilobytes).toBeLessThan(175)
})

it('signs in after a mistyped password, and stays signed in when the page is loaded again', async () => {
  const page = await site.visit()
  await fill(page, { Email: 'maria@northlight.example', Password: 'northlight' })
  await page.keyboard.press('Enter')
  expect(await page.getByRole('alert').textContent()).toBe('Invalid email or password.')

  // The keyboard is back in the password, which is what has to be corrected.
  await page.keyboard.type('-2026')
  // Only the missing end was typed, so this succeeds if the refused text is still in the field
  // with the caret behind it.
  await page.keyboard.press('Enter')
  await workspace(page)
  await page.reload()
  await workspace(page)
})

it('stays signed in when somebody loads the page again before it was there', async () => {
  const page = await site.enter()
  const { faults, traffic } = site.deployment
  faults.add({ path: '/v1/health', delayMs: 1000, times: 99 })
  for (let reloads = 0; reloads < 3; reloads += 1) {
    // Forgets the requests of the round before, so that the count of 1 below belongs to this
    // reload.
    traffic.clear()
    // Returns as soon as the new document begins. With the health check delayed by a second, the
    // next reload interrupts a start that is still waiting, which must not count as being signed
    // out.
    await page.reload({ waitUntil: 'commit' })
    await expect.poll(() => traffic.to('GET', '/v1/health').length).toBe(1)
  }
  await workspace(page)
  faults.clear()
})

it('signs in on the page of a provider, unless somebody closes that', async () => {
  const page = await site.visit()
  async function goTo(provider: string) {
    // Listens before the click, or a popup that opens quickly could be missed. The promise is
    // awaited by the caller.
    const opening = page.waitForEvent('popup')
    await press(page, `Continue with ${provider}`)
    return opening
  }
  await (await goTo('Google')).close()
  expect(await page.getByRole('alert').textContent()).toBe('Google authorization was cancelled.')

  // The name is pressed in the popup, while the workspace has to appear in the page that opened
  // it.
  await press(await goTo('Microsoft'), 'Maria Lindqvist')
  await workspace(page)
})

it('registers with the code from the e-mail, also when the page was loaded again meanwhile', async () => {
  const email = 'noor@northlight.example'
  const page = await site.visit()
  await register(page, email)
  await page.getByRole('heading', { name: 'Check your email' }).waitFor()
  await page.reload()
  await page.getByRole('heading', { name: 'Check your email' }).waitFor()
  // Puts a space between the characters, as in '1 2 3 4 5 6' for '123456'. Nothing is clicked
  // before, so the code field must have the focus again after the reload.
  await paste(page, [...lastCode(email)].join(' '))
  await page.keyboard.press('Enter')
  await workspace(page)
})

it('finishes a registration that was begun in another window', async () => {
  const email = 'samir@northlight.example'
  await register(await site.visit(), email)
  const page = await site.visit()
  await register(page, email)
  await page.getByRole('alert').waitFor()
  await press(page, 'Finish registration')
  // The whole code is pasted into the first of six fields, and has to spread over the others.
  await page.getByLabel('Digit 1 of 6').focus()
  await paste(page, lastCode(email))
  await page.keyboard.press('Enter')
  await workspace(page)
})

it('gives a new password for a code, and says so only until the next attempt', async () => {
  const email = 'ines@northlight.example'
  const page = await site.visit()
  await fill(page, { Email: email, Password: 'forgotten' })
  await page.keyboard.press('Enter')
  await page.getByRole('alert').waitFor()
  await press(page, 'Forgot password?')
  await press(page, 'Go back')
  // Any change to the form takes the old error away. It also leaves no address in the field before
  // the next one is typed.
  await page.getByLabel('Email').fill('')
  expect(await page.getByRole('alert').count()).toBe(0)
  await press(page, 'Forgot password?')
  // The space and the capitals have to be ignored: the code is looked up below under the plain
  // address.
  await page.keyboard.type(' Ines@Northlight.example')
  await page.keyboard.press('Enter')
  await page.getByLabel('Code character 1 of 8').waitFor()
  // Changes the code as people might: 'ABCD1234' becomes 'abcd-1234', since `$&` stands for the
  // four characters that were matched.
  await paste(page, lastCode(email).toLowerCase().replace(/^..../, '$&-'))
  await page.keyboard.press('Enter')
  const password = ' a lamp in the hall 7'
  await fill(page, { 'New password': password, 'Confirm new password': password })
  await page.keyboard.press('Enter')
  await page.getByText('Password updated. Sign in with your new password.').waitFor()

  // The old password must no longer work, and the attempt also has to remove the message about the
  // new one.
  await page.keyboard.type(SAMPLE_PASSWORD)
  await page.keyboard.press('Enter')
  expect(await page.getByRole('alert').textContent()).toBe('Invalid email or password.')
  expect(await page.getByRole('status').count()).toBe(0)
  await fill(page, { Password: password })
  await page.keyboard.press('Enter')
  await workspace(page)
})

it('leaves nothing of a person in the browser when they log out', async () => {
  const page = await site.visit()
  await signIn(page)
  const noted = () =>
    page.evaluate<string>('JSON.stringify([{ ...localStorage }, { ...sessionStorage }])')
  await page.keyboard.press('Control+k')
  await page.keyboard.type('launch plan.md')
  await page.getByRole('option', { name: 'engineering/Launch/Launch plan.md' }).first().click()
  await page.getByRole('button', { name: 'Show spaces' }).click()
  await page.locator('[data-path="engineering"]').click()
  // Proves that traces were there before. Without this, finding none after logging out would say
  // nothing.
  expect(await noted()).toContain('Launch plan')

  await logOut(page)
  await expect.poll(noted).not.toMatch(/launch|engineering|maria|::/i)
})

it('begins with the address of the web page, and takes another one in its place', async () => {
  const { origin } = site.deployment
  const page = await site.enter('/', { isNew: true })
  await page.evaluate('localStorage.clear()')
  await page.goto(origin)
  const address = page.getByLabel('Loomwell URL')
  await expect.poll(() => address.inputValue()).toBe(origin)
  // Typed without selecting anything: the suggested address has to give way instead of being
  // continued.
  await page.keyboard.type('other.example')
  expect(await address.inputValue()).toBe('other.example')
})

it('shows the logo that a deployment has by now, also under the old address', async () => {
  const { deployment } = site
  // The width tells the logos apart, because the page can report it as the natural width of the
  // image.
  const useLogo = (width: number) => {
    deployment.settings.logo = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="8"/>`
  }
  useLogo(16)
  const page = await site.visit()
  const width = () => page.evaluate(`document.querySelector('.brand-mark > img').naturalWidth`)
  await expect.poll(width).toBe(16)
  await signIn(page)
  // Changes the logo while its address stays the same, so a copy kept from the first visit would
  // still be 16 wide.
  useLogo(24)
  await logOut(page)
  await fill(page, { 'Loomwell URL': deployment.origin })
  await page.keyboard.press('Enter')
  await expect.poll(width).toBe(24)
  deployment.settings.logo = null
})

it('takes an invite key as it is typed, and fits into the window of the program with it', async () => {
  site.deployment.settings.registration = 'invite'
  const page = await site.visit()
  await page.setViewportSize(authWindowTargetSize)
  await press(page, 'Create an account')
  const key = page.getByLabel('Invite key')
  // Sends key after key, so that whatever the field does on each input can disturb the text.
  // `fill` would set it in one go.
  await key.pressSequentially('abcd1234')
  expect(await key.inputValue()).toBe('abcd1234')
  const lowest = await page.getByRole('button', { name: 'Finish registration' }).boundingBox()
  // The lower edge of the last button has to lie within the window: y 600 and height 40 give 640.
  // Without a box the sum is infinite and the test fails.
  expect((lowest?.y ?? Infinity) + (lowest?.height ?? 0)).toBeLessThan(authWindowTargetSize.height)
  site.deployment.settings.registration = 'open'
})
