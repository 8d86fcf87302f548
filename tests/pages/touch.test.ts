import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()

/** On a phone, in a browser that the next test doesn't get. */
const enter = (path?: string) =>
  site.enter(path, {
    isNew: true,
    async prepare(page) {
      await page.setViewportSize({ width: 390, height: 844 })
      const device = await page.context().newCDPSession(page)
      await device.send('Emulation.setTouchEmulationEnabled', { enabled: true })
    },
  })

const field = (page: Page) => page.getByRole('textbox', { name: 'Ask Loomwell' })

it('begins a new line with Enter, for which phones have no other key, and sends with its button', async () => {
  const page = await enter()
  await field(page).click()
  await page.keyboard.type('One\nTwo')
  expect(await field(page).inputValue()).toBe('One\nTwo')
  await page.getByRole('button', { name: 'Send message' }).click()
  await expect.poll(() => field(page).inputValue()).toBe('')
})

it('leaves the keyboard down until somebody taps the field: it would cover the answer', async () => {
  const page = await enter()
  const isWriting = () => page.evaluate('document.activeElement.matches("textarea")')
  await page.getByRole('button', { name: 'Show chats' }).click()
  await page.getByRole('button', { name: /^Q1 launch/ }).click()
  await page.getByText('Half of the launch still happens').waitFor()
  expect(await isWriting()).toBe(false)
  await field(page).fill('And then?')
  await page.getByRole('button', { name: 'Send message' }).click()
  await page.getByRole('button', { name: 'Stop generation' }).click()
  expect(await isWriting()).toBe(false)
})
