import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'

/**
 * The JavaScript that a page has loaded, compressed, in KB. People wait for what was asked for before the
 * first screen stood; what comes later is loaded while they read and type.
 */
export async function loadedKilobytes(page: Page, until: 'first screen' | 'now'): Promise<number> {
  const addresses = await page.evaluate<string[]>(`(() => {
    const painted = performance.getEntriesByName('first-contentful-paint')[0].startTime
    return performance.getEntriesByType('resource')
      .filter(({ startTime }) => ${until === 'now'} || startTime < painted)
      .map(({ name }) => name)
      .filter((name) => name.endsWith('.js'))
  })()`)
  const sizes = [...new Set(addresses)].map(async (address) => {
    const script = await fetch(address)
    return gzipSync(await script.arrayBuffer()).length
  })
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0) / 1000
}
