import type { Page } from 'playwright-core'

/** Hears what screen readers are told by themselves. The returned function takes all texts since the last time. */
export async function listen(page: Page): Promise<() => Promise<string[]>> {
  await page.evaluate(`{
    window.heard = []
    new MutationObserver((changes) => {
      for (const { type, target } of changes) {
        const element = type === 'attributes' ? target : target.parentElement
        const { ariaLive } = element.closest('[aria-live], [role=status]') ?? { ariaLive: 'off' }
        const text = type === 'attributes' ? target.dataset.text : target.data
        if (text && ariaLive !== 'off') heard.push(text)
      }
    }).observe(document.body, { subtree: true, characterData: true, attributeFilter: ['data-text'] })
  }`)
  return () => page.evaluate('heard.splice(0)')
}
