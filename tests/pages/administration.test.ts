/*
 * Opens single sections of the administration by their address and works them as an administrator
 * would. Most outcomes are read twice, from the notice on the page and from the deployment's
 * settings or data. Those objects are live: a test writes to them to play a colleague and reads
 * them later to see what the page has saved. Faults refuse or hold requests where the order of
 * answers matters.
 */
import { expect, it } from 'vitest'
import { button, notice, openSection as openAdministration } from './administrationSection'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()

const openSection = (section: string) => openAdministration(site, section)
/**
 * Looks the person up on each call, so that an expectation sees the state after the latest click.
 */
const person = (email: string) =>
  site.deployment.data.personWithEmail(`${email}@northlight.example`)

it('asks before a colleague can no longer work, and shows a new password until it was read', async () => {
  site.deployment.settings.accessManagement = 'dormant'
  const page = await openSection('users')
  const role = page.getByLabel('Role for Tomás Rey')
  // Whoever scrolls on by keyboard makes nobody an administrator.
  await role.press('PageDown')
  await role.press('Escape')
  expect(await role.inputValue()).toBe('member')
  await button(page, 'Actions for Tomás Rey').click()
  await page.getByText('Deactivate', { exact: true }).click()
  // Choosing the entry in the menu only asks. The account stays active until the button in the
  // next step is pressed.
  expect(person('tomas')?.is_active).toBe(true)
  await button(page, 'Deactivate account').click()
  await notice(page).getByText('User deactivated.').waitFor()
  expect(person('tomas')?.is_active).toBe(false)
  expect(await button(page, 'Actions for Tomás Rey').count()).toBe(0)

  await button(page, 'Actions for Ines Carvalho').click()
  await page.getByText('Reset password').click()
  await button(page, 'Generate').click()
  await button(page, 'Set password').click()
  await page.getByText('Password set for ines@northlight.example.').waitFor()
  // Read after the success message, which shows that the password stays legible once it is stored.
  const password = await page.getByLabel('New password').inputValue()
  // Twenty characters: letters, digits, the underscore or one of the signs listed.
  expect(password).toMatch(/^[\w!@#$%^&*()]{20}$/)
  // What the administrator reads and passes on has to be the very password that was stored.
  expect(person('ines')?.password).toBe(password)
})

it('sends an invitation again only to those who accept that there may be two', async () => {
  const page = await openSection('invitations')
  await page.getByLabel('Invite email addresses').fill('ben@no-receipt.example')
  await button(page, 'Send invites').click()
  await notice(page).getByText('delivery is uncertain').waitFor()
  await button(page, 'Actions for invite to ben@no-receipt.example').click()
  await page.getByText('Send again').click()
  // Looked for inside the dialog, because the menu entry that opened it has the same words.
  const again = page.getByRole('dialog').getByRole('button', { name: 'Send again', exact: true })
  expect(await again.isDisabled()).toBe(true)
  await page.getByLabel('I understand that the first invite email may have arrived.').check()
  await again.click()
  await notice(page).getByText('Invite email sent.').waitFor()
  // The exact match keeps the notice "Invite email sent." from being taken for the state of the
  // invitation in the list.
  await page.getByText('Email sent', { exact: true }).waitFor()
})

it('leaves an invitation in its place when it is revoked', async () => {
  for (const name of ['ann', 'carl']) {
    site.deployment.data.invites.push({
      id: name,
      invited_email: `${name}@guests.example`,
      invite_key: name,
      status: 'pending',
      expires_at: '2030-01-01T00:00:00Z',
      created_by: 'Jonas Weber',
      email_delivery_status: 'sent',
    })
  }
  const page = await openSection('invitations')
  const rows = page.getByRole('list', { name: 'Invitation list' }).getByRole('listitem')
  await button(page, 'Actions for invite to carl@guests.example').click()
  await button(page, 'Revoke').click()
  await rows.getByText('Revoked').waitFor()
  // The revoked invitation was added last and is still the last row. Had it moved up, another
  // address would stand here.
  expect(await rows.last().textContent()).toContain('carl@guests.example')
})

it('covers nothing for good with a notice, however long that is', async () => {
  // Empties the array in place, so that the deployment goes on using the same list.
  site.deployment.data.invites.splice(0)
  const refusal = { status: 409, body: { detail: 'This person has an account already' } }
  // Forty refusals for forty addresses, person0 to person39: the first round uses them up, and the
  // second goes through.
  site.deployment.faults.add({
    path: '/v1/admin/invites',
    method: 'POST',
    answer: refusal,
    times: 40,
  })
  const page = await openSection('invitations')
  const addresses = Array.from({ length: 40 }, (_, index) => `person${index}@a.example`)
  await page.getByLabel('Invite email addresses').fill(addresses.join('\n'))
  await button(page, 'Send invites').click()
  await notice(page).getByText('person39@a.example').waitFor()
  // A click needs the button to be free at that point. If the notice with its forty lines covered
  // it for good, this step would time out.
  await button(page, 'Send invites').click()
  await notice(page).getByText('40 invites sent.').waitFor()

  // In a smaller window a notice has less room, and the box it points to must still be within
  // reach.
  await page.setViewportSize({ width: 1000, height: 640 })
  await page.goto(`${site.deployment.origin}/admin?section=oauth-microsoft`)
  await page.getByLabel('Application (client) ID').fill('new-client')
  await button(page, 'Save').click()
  await notice(page).getByText('Tick the box below').waitFor()
  await page.getByLabel('I understand all users must reconnect').check()
  await button(page, 'Save').click()
  await notice(page).getByText('Microsoft Entra ID setup saved.').waitFor()
})

it('tests the stored sender alone, and says why the test failed', async () => {
  const page = await openSection('email')
  const test = button(page, 'Send test email')
  await page.getByLabel('From address').fill('team@no-mailbox.example')
  // The typed address is not stored yet, and a test would use the stored one.
  expect(await test.isDisabled()).toBe(true)
  await page.getByRole('tab', { name: 'Branding' }).click()
  await page.getByRole('tab', { name: 'Email' }).click()
  const address = () => page.getByLabel('From address').inputValue()
  // A look at another section does not lose what was typed here.
  await expect.poll(address).toBe('team@no-mailbox.example')
  await page.getByLabel('Resend API key').fill('key-7781')
  await button(page, 'Save configuration').click()
  await notice(page).getByText('Email Provider configuration saved.').waitFor()
  // The key leaves the field once it is saved. This is checked apart from the text below, because
  // innerText does not include what a field holds.
  expect(await page.getByLabel('Resend API key').inputValue()).toBe('')
  await test.click()
  await page.getByText('Verification failed').waitFor()
  await page.getByText('The domain of the sender is not verified', { exact: true }).waitFor()
  expect(await page.getByRole('main').innerText()).not.toContain('key-7781')

  // Until it works, everybody would have to be told a code: the way back is near.
  site.deployment.data.invites.splice(0)
  await page.getByRole('tab', { name: 'Invitations' }).click()
  await button(page, 'Set up email').click()
  await page.getByRole('heading', { name: 'Email Provider' }).waitFor()
})

it('opens or closes sign-up without undoing what a colleague did meanwhile', async () => {
  const { settings } = site.deployment
  Object.assign(settings, { registration: 'open', allowedRegistrationDomains: ['a.example'] })
  const page = await openSection('registration')
  await page.getByLabel('Allowed email domains').fill('a.example\n@B.example')
  // The colleague's domain arrives after the page has loaded, so the page works from an older
  // list.
  settings.allowedRegistrationDomains = ['a.example', 'theirs.example']
  // Holds the first save, so that the second click falls into the time when it is still
  // unanswered.
  const release = site.deployment.faults.hold({ method: 'PUT', path: '/v1/admin/registration' })
  await button(page, 'Require an invite to register').click()
  await button(page, 'Allow new user registration').click()
  release()
  // The last click wins, although the save before it was still on its way.
  await expect.poll(() => settings.registration).toBe('closed')
  await button(page, 'Allow new user registration').click()
  // Opening again leads to "invite" and not to "open": the requirement chosen above outlasts the
  // time when sign-up was closed.
  await expect.poll(() => settings.registration).toBe('invite')
  await notice(page).getByText('Registration settings saved.').waitFor()
  // Saving the switches touches no domains. The colleague's entry stays, and the typed one is not
  // saved along with them.
  expect(settings.allowedRegistrationDomains).toEqual(['a.example', 'theirs.example'])

  // What was typed is still there after a look at another section.
  await page.getByRole('tab', { name: 'Branding' }).click()
  await page.getByRole('tab', { name: 'Registration' }).click()
  await button(page, 'Save domains').click()
  await notice(page).getByText('Domains saved.').waitFor()
  expect(settings.allowedRegistrationDomains).toEqual(['a.example', 'theirs.example', 'b.example'])
})

it('changes the name without the logo, and takes only pictures for one', async () => {
  const { settings } = site.deployment
  const page = await openSection('branding')
  const logo = page.getByLabel('Logo file')
  // Pads with spaces, one byte each, to the size wanted: 600,000 bytes exceed the limit of 512 KB,
  // which is 524,288.
  const svg = (size: number) =>
    Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"/>'.padEnd(size))
  await logo.setInputFiles({ name: 'a.svg', mimeType: 'image/svg+xml', buffer: svg(600_000) })
  await page.getByText('Logo must be 512 KB or smaller.').waitFor()
  expect(await button(page, 'Save branding').isDisabled()).toBe(true)
  await page.getByLabel('Display name').fill('Lamps')
  await page.getByRole('tab', { name: 'Email' }).click()
  await page.getByRole('tab', { name: 'Branding' }).click()
  // Coming back to the section has dropped the refused file but kept the typed name, so saving is
  // possible again.
  await button(page, 'Save branding').click()
  await expect.poll(() => settings.name).toBe('Lamps')
  await logo.setInputFiles({ name: 'a.svg', mimeType: 'image/svg+xml', buffer: svg(60) })
  await button(page, 'Save branding').click()
  await notice(page).getByText('Branding saved.').waitFor()
  expect(settings.logo).toContain('<svg')

  // The bin takes a refused file away, not the logo that everybody sees.
  await logo.setInputFiles({ name: 'a.txt', mimeType: 'text/plain', buffer: svg(60) })
  await button(page, 'Remove logo').click()
  // The bin has cleared the complaint about the file, while the stored logo stays as it was.
  await expect.poll(() => page.getByText('Logo must be').count()).toBe(0)
  expect(settings.logo).toContain('<svg')

  // Put in behind the page's back. Saving the name must not send the older logo along, or this one
  // would be lost.
  settings.logo = '<svg id="theirs"/>'
  await page.getByLabel('Display name').fill(' ')
  await button(page, 'Save branding').click()
  // A blank name is not stored as such: the default name takes its place, in the settings and in
  // the field.
  await expect.poll(() => settings.name).toBe('Loomwell')
  await expect.poll(() => page.getByLabel('Display name').inputValue()).toBe('Loomwell')
  expect(settings.logo).toBe('<svg id="theirs"/>')
})

it('never repeats an address of error reports that was refused', async () => {
  const page = await openSection('error-reporting')
  await page.getByLabel('Admin DSN', { exact: true }).fill('key-7781')
  await button(page, 'Save configuration').click()
  await notice(page).getByText('Could not save. Check the DSN').waitFor()
  expect(await page.locator('body').innerText()).not.toContain('key-7781')
  await page.getByLabel('Admin DSN', { exact: true }).fill('https://key@errors.example/1')
  await button(page, 'Save configuration').click()
  await notice(page).getByText('Running processes pick up changes').waitFor()
  await page.getByLabel('Remove saved admin DSN').check()
  await button(page, 'Save configuration').click()
  await page.getByText('No destination configured').waitFor()
  // Removing the saved address sets the mode back to the environment. Other fields of the record
  // are not compared.
  expect(site.deployment.data.errorReporting).toMatchObject({ mode: 'environment', dsn: null })
})

it('keeps a typed address of error reports when an older server answers, as during an update', async () => {
  const page = await openSection('error-reporting')
  const address = page.getByLabel('Admin DSN', { exact: true })
  await address.fill('https://key@errors.example/1')
  const answer = { status: 404, body: { detail: 'Not Found' } }
  // Added after the section has loaded, so that the refusal meets the next read and not the first.
  site.deployment.faults.add({ path: '/v1/admin/error-reporting', answer })
  // Makes the page read its data again, as it does when somebody returns to the window.
  await page.evaluate(`document.dispatchEvent(new Event('visibilitychange'))`)
  await page.getByText('does not have this (404)').waitFor()
  expect(await address.inputValue()).toBe('https://key@errors.example/1')
})

it('turns the pages of the connection log, and comes back to the newest', async () => {
  const page = await openSection('mcp-connection-log')
  // Row 0 holds the column headings. The locator is resolved on each use and so gives whichever
  // event is on top at that moment.
  const first = page.getByRole('row').nth(1)
  const newest = await first.innerText()
  await button(page, 'Older events').click()
  await expect.poll(() => first.innerText()).not.toBe(newest)
  await button(page, 'Refresh from latest').click()
  await expect.poll(() => first.innerText()).toBe(newest)
})
