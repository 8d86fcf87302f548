/*
 * Drives the e-mail composer in a browser and checks the outcome twice: in what the page shows,
 * and in the drafts and mails that the deployment holds. A request in the chat brings up the
 * composer with the drafts written for it, and the tests type, send or attach from there. Changes
 * by somebody else are made straight in the deployment's data, behind the back of the page.
 */
import { expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()

it('reviews the e-mails of an agent: what somebody else has changed is neither sent nor overwritten', async () => {
  const page = await site.enter()
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  const chat = page.getByRole('textbox', { name: 'Ask Loomwell' })
  const body = page.getByRole('textbox', { name: 'Email body' })
  const drafts = site.deployment.data.emailDrafts
  await chat.fill('Write an e-mail to the resellers')
  await chat.press('Enter')
  await body.waitFor()
  // The composer comes up by itself here, so it must leave the focus in the chat.
  expect(await chat.evaluate((field) => field.matches(':focus'))).toBe(true)

  const size = page.viewportSize() ?? expect.unreachable('The window has no size.')
  await page.setViewportSize({ ...size, width: 600 })
  await body.waitFor({ state: 'hidden' })
  expect(await chat.evaluate((field) => field.matches(':focus'))).toBe(true)
  await page.setViewportSize(size)

  await button('Close email composer').click()
  // Keeps back the answers for the drafts until answer() is called, however often the page asks.
  // That leaves time to start a sentence in the chat before the composer appears.
  const answer = site.deployment.faults.hold({ path: /\/email-drafts$/, times: Infinity })
  await button('Open composer').click()
  await chat.fill('And then')
  answer()
  await body.waitFor()
  // Goes to whatever has the focus, without a click: had the late composer taken it, " call" would
  // be missing in the chat.
  await page.keyboard.type(' call')
  expect(await chat.inputValue()).toBe('And then call')

  // Pressed on purpose while the composer is there, the same button does move the focus into the
  // body.
  await button('Open composer').click()
  await expect.poll(() => body.evaluate((field) => field.matches(':focus'))).toBe(true)
  await page.keyboard.press('Control+a')
  await page.keyboard.type('Dear ')
  await button('Bold').click()
  await page.keyboard.type('Clara')
  await button('Bold').click()
  await page.keyboard.type(', by ')
  await page.keyboard.press('Control+u')
  await page.keyboard.type('Friday')
  const written = 'Dear **Clara**, by <u>Friday</u>'
  await expect.poll(() => drafts[0]?.bodyMarkdown.trim()).toBe(written)

  await button('Next draft').click()
  const [, second] = drafts
  if (!second) throw new Error('The agent wrote only one.')
  // The revision rises with the text, so the page still holds an older one when "Mine" is typed
  // into it.
  Object.assign(second, { bodyMarkdown: 'Theirs', revision: second.revision + 1 })
  await body.click()
  await page.keyboard.type('Mine')
  const conflict = page.getByText(
    'This draft changed elsewhere. Reload the composer before continuing.',
  )
  await conflict.waitFor()
  expect(await button(/^Send email to/).isDisabled()).toBe(true)
  expect([second.bodyMarkdown, second.status]).toEqual(['Theirs', 'staged'])

  await button('Reload').click()
  await body.getByText('Theirs').waitFor()
  // Sending the second draft brings back the first, the one with "Friday"; sending that one too
  // leaves none, and the composer goes away.
  await button(/^Send email to/).click()
  await body.getByText('Friday').waitFor()
  await button(/^Send email to/).click()
  await body.waitFor({ state: 'detached' })
  await page.getByText(`Email sent to ${drafts[0]?.to[0]}`).waitFor()
  expect(drafts.map(({ status }) => status)).toEqual(['sent', 'sent'])
  // The last mail comes from the first draft. Its plain text loses the underline tags but keeps
  // the asterisks, while the HTML keeps the underline.
  expect(site.deployment.mail.mails.at(-1)).toMatchObject({
    text: 'Dear **Clara**, by Friday',
    html: expect.stringContaining('by <u>Friday</u>'),
  })
})

it('shows a signature as high as it is, which leads nowhere', async () => {
  const page = await site.enter()
  await page.getByRole('textbox', { name: 'Ask Loomwell' }).fill('Write an e-mail')
  await page.keyboard.press('Enter')
  await page.getByRole('textbox', { name: 'Email body' }).waitFor()
  for (const draft of site.deployment.data.emailDrafts) {
    // Followed, the refresh would replace the signature with the site's own page at once.
    draft.signaturePreviewHtml = `<meta http-equiv="refresh" content="0;url=${site.deployment.origin}">
      <div style="color:navy;height:170px">Regards</div>`
  }
  await page.getByRole('button', { name: 'Close email composer' }).click()
  await page.getByRole('button', { name: 'Open composer' }).click()
  const signature = page.getByTitle('Read-only email signature')
  await expect.poll(async () => (await signature.boundingBox())?.height).toBeGreaterThan(170)
  // Half a second in which the frame could still move away; "Regards" must be there afterwards.
  await page.waitForTimeout(500)
  await signature.contentFrame().getByText('Regards').waitFor()
})

it('leads the keyboard on from a file that is taken out', async () => {
  const page = await site.enter()
  await page.getByRole('textbox', { name: 'Ask Loomwell' }).fill('Write an e-mail')
  await page.keyboard.press('Enter')
  // Waits for the event before the key is pressed, or the chooser could open unnoticed.
  const chooser = page.waitForEvent('filechooser')
  const add = page.getByRole('button', { name: 'Add file' })
  await add.press('Enter')
  await (
    await chooser
  ).setFiles({ name: 'Prices.csv', mimeType: 'text/csv', buffer: Buffer.from('Lamp,90') })
  await page.getByRole('button', { name: 'Remove Prices.csv' }).press('Enter')
  // The pressed button vanishes with its file, so the focus has to be handed to one that remains.
  await expect.poll(() => add.evaluate((button) => button.matches(':focus'))).toBe(true)
})
