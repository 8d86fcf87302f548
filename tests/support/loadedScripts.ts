import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'

/**
 * The JavaScript for which people wait, compressed, in KB: what a page has asked for before its first screen
 * stood. What comes later is loaded while they read and type.
 */
export async function awaitedKilobytes(page: Page): Promise<number> {
  const addresses = await page.evaluate<string[]>(`(() => {
    const painted = performance.getEntriesByName('first-contentful-paint')[0].startTime
    return performance.getEntriesByType('resource')
      .filter(({ startTime }) => startTime < painted)
      .map(({ name }) => name)
      .filter((name) => name.endsWith('.js'))
  })()`)
  const sizes = [...new Set(addresses)].map(async (address) => {
    const script = await fetch(address)
    return gzipSync(await script.arrayBuffer()).length
  })
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0) / 1000
}
