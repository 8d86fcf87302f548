import { createSampleDeployment } from '@loomwell/sample-deployment'
import { setTimeout as sleep } from 'node:timers/promises'
import { createUser } from '../program/runProgram'
import { signIn } from '../support/signIn'
import { median } from './median'

const ROUNDS = 7
/** Between two texts, people look at one. */
const LOOK_MS = 1000

/** What passes in the program between the click on an HTML document and the document, in ms. */
export async function measureFramedDocument(): Promise<number> {
  const deployment = await createSampleDeployment()
  const user = await createUser()
  try {
    const { knowledge, people } = deployment.data
    const [maria] = people
    if (!maria) throw new Error('Nobody works here.')
    const paths = Array.from({ length: ROUNDS }, (_, index) => `company/Board ${index}.html`)
    for (const path of paths) {
      knowledge.create({ kind: 'document', path, content: `<title>Board</title><p>${path}` }, maria)
    }
    const { page } = await user.run(`--deployment=${deployment.origin}`)
    await signIn(page)
    await page.getByRole('button', { name: 'Show spaces' }).click()
    await page.locator('[data-path="company"]').click()
    await page.locator(`[data-path="${paths[0]}"]`).waitFor()
    const rounds: number[] = []
    for (const path of paths) {
      await sleep(LOOK_MS)
      rounds.push(await page.evaluate<number>(`(${OPEN})('${path}')`))
    }
    return median(rounds)
  } finally {
    await user.close()
    await deployment.close()
  }
}

const OPEN = `async (path) => {
  const before = document.querySelector('.stored-page')
  const start = performance.now()
  document.querySelector('[data-path="' + path + '"]').click()
  while (!document.querySelector('.stored-page[data-frame-loaded]') || before?.isConnected)
    await new Promise(requestAnimationFrame)
  return performance.now() - start
}`
