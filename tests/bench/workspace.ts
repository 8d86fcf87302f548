import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { createUser, roster } from '../program/runProgram'
import { signIn } from '../support/signIn'
import { calmestMedian } from './median'

const SWITCHES = 8
const REQUESTS = 100

export interface WorkspaceFigures {
  /** From the news of a switch to the painted workspace of the other deployment, in ms. */
  switching: number
  /** What a command takes longer than its request made directly, in ms. */
  addedByBridge: number
}

/** Uses the program as somebody who is signed in to two deployments. */
export async function measureWorkspace(): Promise<WorkspaceFigures> {
  const deployments = await Promise.all([createSampleDeployment(), createSampleDeployment()])
  const [first, second] = deployments
  const user = await createUser()
  try {
    const { page } = await user.run(`--deployment=${first.origin}`)
    await begin(page, 'draft 0')
    await page.evaluate(`loomwell.instances.add({ baseUrl: '${second.origin}' })`)
    await begin(page, 'draft 1')
    const ids = (await roster(page)).instances.map(({ id }) => id)
    const asCommand = await calmestMedian(() => page.evaluate(COMMAND_TIMES))
    const asRequest = await calmestMedian(() => requestTimes(second))
    return {
      switching: await calmestMedian(() => switchTimes(page, ids)),
      addedByBridge: asCommand - asRequest,
    }
  } finally {
    await user.close()
    await Promise.all(deployments.map((deployment) => deployment.close()))
  }
}

/** Leaves a draft, by which the workspace can be told from the other one. */
async function begin(page: Page, draft: string) {
  await signIn(page)
  await page.getByRole('textbox', { name: 'Ask Loomwell' }).fill(draft)
}

async function switchTimes(page: Page, ids: readonly string[]): Promise<number[]> {
  const times: number[] = []
  for (let round = 0; round < SWITCHES; round += 1) {
    const to = round % ids.length
    times.push(await page.evaluate<number>(switchScript(ids[to] ?? '', `draft ${to}`)))
  }
  return times
}

const switchScript = (id: string, draft: string) => `new Promise((resolve) => {
  let toldAt
  const stop = loomwell.instances.onChanged(({ activeId }) => {
    if (activeId === '${id}') toldAt ??= performance.now()
  })
  const look = () => {
    const isShown = document.querySelector('[aria-label="Ask Loomwell"]')?.value === '${draft}'
    requestAnimationFrame(isShown && toldAt ? finish : look)
  }
  // The frame after the one that brought it begins when that has been painted.
  const finish = () => {
    stop()
    resolve(performance.now() - toldAt)
  }
  look()
  void loomwell.instances.switch('${id}')
})`

const COMMAND_TIMES = `(async () => {
  const times = []
  while (times.length < ${REQUESTS}) {
    const start = performance.now()
    await loomwell.invoke('loomwell_auth_config', {})
    times.push(performance.now() - start)
  }
  return times
})()`

async function requestTimes({ origin }: SampleDeployment): Promise<number[]> {
  const times: number[] = []
  while (times.length < REQUESTS) {
    const start = performance.now()
    await (await fetch(`${origin}/v1/auth/config`)).json()
    times.push(performance.now() - start)
  }
  return times
}
