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
