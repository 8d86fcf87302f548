import { openWebSite } from '../pages/webPage'
import { signIn } from '../support/signIn'

export interface FileTreeFigures {
  /** What the next screen of files costs while somebody scrolls, in ms. */
  screen: number
  /** What it costs to close the folder that holds them all, in ms. */
  closing: number
}

/** Opens every folder of a Space with 5,000 files. */
export async function measureFileTree(): Promise<FileTreeFigures> {
  const site = await openWebSite()
  try {
    await fetch(`${site.deployment.origin}/_test/archive`, { method: 'POST' })
    const folders = site.deployment.data.knowledge.nodes
      .filter(({ kind, path }) => kind === 'folder' && path.startsWith('archive'))
      .map(({ path }) => path)
    const page = await site.visit()
    page.setDefaultTimeout(60_000)
    await signIn(page)
    await page.evaluate(
      `localStorage.setItem('loomwell.fileTree.expandedPaths.v1', ${JSON.stringify(JSON.stringify(folders))})`,
    )
    await page.getByRole('button', { name: 'Show spaces' }).click()
    return await page.evaluate<FileTreeFigures>(MEASURE)
  } finally {
    await site.close()
  }
}

/**
 * Each costs what it takes until the new rows are laid out. Of several times the quickest counts: a busy
 * machine only adds.
 */
const MEASURE = `(async () => {
  const frame = () => new Promise(requestAnimationFrame)
  const scroller = () => document.querySelector('.file-tree-scroller')
  while ((scroller()?.scrollHeight ?? 0) < 5000 * 31) await frame()
  await new Promise((resolve) => setTimeout(resolve, 1000))
  const list = scroller()

  async function costOf(change) {
    await frame()
    const start = performance.now()
    change()
    await new Promise((resolve) => {
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = resolve
      port2.postMessage(null)
    })
    document.body.getBoundingClientRect()
    return performance.now() - start
  }
  const scrollTo = (top) => () => {
    list.scrollTop = top
    list.dispatchEvent(new Event('scroll'))
  }
  const quickest = async (change, back) => {
    const costs = []
    for (let round = 0; round < 5; round += 1) {
      costs.push(await costOf(change))
      await costOf(back)
    }
    return Math.min(...costs)
  }

  const screens = []
  for (let top = 10_000; top < 150_000; top += 10_000) {
    screens.push(await quickest(scrollTo(top + 800), scrollTo(top)))
  }
  await costOf(scrollTo(0))
  const toggle = () => document.querySelector('[data-path="archive"]').click()
  const [screen] = screens.toSorted((one, other) => one - other).slice(screens.length / 2)
  return { screen, closing: await quickest(toggle, toggle) }
})()`
