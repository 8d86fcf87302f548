import { gzipSync } from 'node:zlib'
import { createSampleDeployment, SAMPLE_PASSWORD } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { openWebSite } from '../pages/webPage'
import { createUser, roster } from '../program/runProgram'

const SWITCHES = 20

async function signIn(page: Page) {
  await page.getByLabel('Email').fill('maria@northlight.example')
  await page.getByLabel('Password').fill(SAMPLE_PASSWORD)
  await page.keyboard.press('Enter')
  await page.getByRole('textbox', { name: 'Message' }).waitFor()
}

/** Switches to a deployment, and answers how long after the push of the roster its chat is on screen. */
const SWITCH = `(instanceId) => new Promise((resolve) => {
  const { instances } = globalThis.loomwell
  const draft = () => document.querySelector('textarea')?.value
  const before = draft()
  const stop = instances.onChanged(({ activeId }) => {
    if (activeId !== instanceId) return
    stop()
    const pushed = performance.now()
    const look = () =>
      draft() === undefined || draft() === before
        ? requestAnimationFrame(look)
        : resolve(performance.now() - pushed)
    look()
  })
  void instances.switch(instanceId)
})`

/** What it costs, in ms, until the window shows the other deployment: the median of many times. */
export async function measureDeploymentSwitch(): Promise<number> {
  const [northlight, harbour, user] = await Promise.all([
    createSampleDeployment(),
    createSampleDeployment(),
    createUser(),
  ])
  try {
    const { page } = await user.run(`--deployment=${northlight.origin}`)
    await signIn(page)
    await page.keyboard.type('Ask Ines about the plug')
    await page.evaluate(
      (baseUrl) => Reflect.get(globalThis, 'loomwell').instances.add({ baseUrl }),
      harbour.origin,
    )
    await signIn(page)
    const { instances } = await roster(page)
    const costs: number[] = []
    for (let count = 0; count < SWITCHES; count++) {
      const { id } = instances[count % 2] ?? {}
      costs.push(await page.evaluate(`(${SWITCH})(${JSON.stringify(id)})`))
    }
    return costs.toSorted((one, other) => one - other)[SWITCHES / 2] ?? NaN
  } finally {
    await user.close()
    await Promise.all([northlight.close(), harbour.close()])
  }
}

/** How many bytes of compressed script a browser loads until the workspace is open. */
export async function measureWorkspaceScripts(): Promise<number> {
  const site = await openWebSite()
  try {
    const page = await site.visit()
    const scripts: Promise<Buffer>[] = []
    page.on('response', (response) => {
      if (response.url().endsWith('.js')) scripts.push(response.body())
    })
    await page.reload()
    await signIn(page)
    const sizes = (await Promise.all(scripts)).map((script) => gzipSync(script).length)
    return sizes.reduce((sum, size) => sum + size, 0)
  } finally {
    await site.close()
  }
}
