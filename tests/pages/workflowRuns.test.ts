/*
 * Drives the pages of workflow runs in a browser and compares what they show with the same runs
 * inside the sample deployment. A test takes a run from the deployment's data or starts one there,
 * opens its page with `openRun`, and presses buttons while `step` moves the run on from behind.
 * Faults on the deployment lose, refuse or hold back answers. The run objects are the deployment's
 * own, so a test can set them up beforehand and read their events and status afterwards.
 */
import { expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'
import { listen } from './listen'

const site = freshWebSite()
const data = () => site.deployment.data

const runs = () => data().workflowRuns.runs
type Run = ReturnType<typeof runs>[number]
/**
 * Takes the last match, so it relies on later runs standing further down in the list. It throws
 * with the title when there is none, which tells a changed sample from a broken page.
 */
function newest(title: string): Run {
  const run = runs().findLast(({ workflow_title }) => workflow_title === title)
  if (!run) throw new Error(`${title} has never run.`)
  return run
}

/**
 * Names are matched whole: without `exact`, 'Continue' would also find 'Retry Continue'.
 */
async function openRun(run: Run) {
  const page = await site.enter(`/workflows/${run.workflow_id}/runs/${run.id}`)
  return { page, button: (name: string) => page.getByRole('button', { name, exact: true }) }
}

it('stops a run that went on although the answer was lost, and continues it only once', async () => {
  const run = newest('Answer warranty requests')
  run.stepMs = null
  const { page, button } = await openRun(run)
  // Listening starts before the first press, or 'Running' could be gone from what `heard` returns
  // at the end.
  const heard = await listen(page)
  // A browser tries once more by itself.
  site.deployment.faults.add({ path: /\/continue$/, cut: 'answer', times: 9 })
  // Nine cuts outlast the browser's own second try, so the loss reaches the page and the button
  // becomes 'Retry Continue'.
  await button('Continue').click()
  await button('Retry Continue').waitFor()
  expect(await button('Stop').isDisabled()).toBe(true)
  site.deployment.faults.clear()
  // The page learns by reading that the run goes on. The retry goes away unpressed, which is why
  // one `run_continued` is counted below.
  await button('Refresh execution').click()
  await button('Retry Continue').waitFor({ state: 'detached' })
  await page.getByText('Running…').waitFor()

  await button('Stop').click()
  await page.getByText('Stopping · an in-flight action may finish').waitFor()
  // 'Stopping' lasts until the action in flight is over. Stepping before that text was seen could
  // skip it.
  data().workflowRuns.step(run)
  await page.getByText('Stopped', { exact: true }).first().waitFor()
  const count = (kind: string) => run.events.filter((event) => event.kind === kind).length
  expect([count('run_continued'), count('run_stopped')]).toEqual([1, 1])
  const states = ['Running', 'Stopping', 'Stopped']
  expect((await heard()).filter((text) => states.includes(text))).toEqual(states)
})

it('says why a run did not obey, and lets people try what is possible now', async () => {
  const run = newest('Reseller price list')
  const { page, button } = await openRun(run)
  site.deployment.faults.add({
    path: /\/stop$/,
    answer: { status: 403, body: { detail: 'Not yours to stop' } },
  })
  await button('Stop').click()
  await page.getByText('Server Error: Not yours to stop').waitFor()

  // Somebody was faster.
  site.deployment.faults.add({ path: /\/stop$/, answer: { status: 409 } })
  await button('Stop').click()
  await page.getByText('This run changed. Refresh before trying again.').waitFor()
  // After the 403 the button could be pressed again at once; after a 409 it waits for a refresh,
  // since the page shows an outdated run.
  expect(await button('Stop').isDisabled()).toBe(true)
  await button('Refresh execution').click()
  await page.getByRole('alert').waitFor({ state: 'detached' })
  await button('Stop').click()
  await expect.poll(() => run.status).toBe('stopped')
})

it('opens and stops a run whose log has lost an entry for good', async () => {
  const { workflow_id } = newest('Answer warranty requests')
  const workflow = data()
    .workflows.of()
    .find(({ id }) => id === workflow_id)
  if (!workflow) throw new Error('The workflow is gone.')
  const run = data().workflowRuns.start(workflow, {
    source_kind: 'manual',
    stepMs: null,
  })
  data().workflowRuns.step(run)
  // The second entry stays in the list under another run's id. With fewer than two entries nothing
  // would be changed, and the wait for the message would run out.
  const [, lost] = run.events
  if (lost) lost.workflow_run_id = 'another run'
  const { page, button } = await openRun(run)
  await page.getByText('The flow log is incomplete: some of its entries are missing.').waitFor()
  await button('Stop').click()
  await page.getByText('Stopping · an in-flight action may finish').waitFor()
})

it('takes a person from the review of a step to the next one, and tells what came of it', async () => {
  const run = newest('Weekly launch report')
  run.stepMs = null
  const { page, button } = await openRun(run)
  await page.getByLabel('Your response').fill('Name the day of the test.')
  await button('Change it').click()
  await page.getByText(/^Response submitted · /).waitFor()
  await button('Select Write the report').focus()
  await page.keyboard.press('Enter')
  const thread = page.getByRole('region', { name: 'Write the report execution thread' })
  await thread.getByText('Working', { exact: true }).waitFor()
  await thread.getByText('Name the day of the test.').waitFor()
  // The review opens by itself, and leaves the focus where it was.
  await page.keyboard.press('Escape')
  // Looked up at each use: after the step is done, a count of 1 means that a card still has the
  // focus although the review has opened.
  const card = page.locator('.workflow-card:focus')
  expect(await card.getAttribute('aria-label')).toBe('Select Write the report')
  data().workflowRuns.step(run)
  await page.getByRole('region', { name: 'Workflow review' }).waitFor()
  expect(await card.count()).toBe(1)

  await button('Close review').click()
  await button('Open review & respond').click()
  await button('Send it').click()
  await page.getByText(/^Response submitted · /).waitFor()
  await button('Close review').click()
  data().workflowRuns.step(run)
  await page.getByText('The report went to 14 people.').waitFor()
})

it('asks what may happen twice before a failed step begins again', async () => {
  const run = runs().find(({ attempts, status }) => status === 'failed' && attempts.length > 0)
  if (!run) throw new Error('No run has failed.')
  const { page, button } = await openRun(run)
  await button('Retry From Failed').click()
  const dialog = page.getByRole('dialog')
  const confirm = dialog.getByRole('button', { name: 'Retry From Failed' })
  expect(await confirm.isDisabled()).toBe(true)
  await dialog.getByRole('checkbox').check()
  const sent: (string | null)[] = []
  page.on('request', (request) => {
    if (request.url().includes('/retry')) sent.push(request.postData())
  })
  site.deployment.faults.add({ path: /\/retry$/, answer: { status: 503 } })
  await confirm.click()
  await dialog.getByRole('alert').waitFor()
  await confirm.click()
  await page.getByText('Earlier steps are not rerun.').waitFor()
  // Two requests with equal bodies: the press after the 503 repeats the first request instead of
  // making up a new one.
  expect(sent).toEqual([sent[0], sent[0]])
  expect(page.url()).toContain(run.retry_run_id)
})

it('shows an input of 4 MiB whole, however often the reading stops', async () => {
  const send = (path: string, body: object) =>
    fetch(`${site.deployment.origin}/_test/workflow-runs${path}`, {
      method: 'POST',
      body: JSON.stringify(body),
      headers: { 'content-type': 'application/json' },
    })
  await send('', { of: 'maria@northlight.example' })
  const run = newest('Sort the mailbox')
  const { page, button } = await openRun(run)
  const { faults } = site.deployment
  const part = /\/input-content$/
  // Whoever looks for a text in the whole page reads all 4 MiB each time, and holds the page up meanwhile.
  const progress = (text: string) => page.locator('.input-progress', { hasText: text }).waitFor()
  /** 16 parts of 32 KiB come at once, and the next one only when the returned function is called. */
  const openInput = async () => {
    // The order matters: sixteen requests pass first, 16 × 32 KiB = 512 KiB, and the hold takes
    // the seventeenth. Of the 128 parts of 4 MiB, 112 are still to come.
    faults.add({ path: part, times: 16 })
    const release = faults.hold({ path: part })
    await button('Open input.yaml').click()
    await progress('Opening full input… 512 KiB of 4 MiB')
    return release
  }
  await button('Select A day of mail').focus()
  await page.keyboard.press('Enter')
  const release = await openInput()
  await button('Cancel loading').click()
  await progress('Loading stopped. Loaded text is retained.')
  // Let go after the cancel has shown, so the late part meets a reading that has stopped. Were
  // text lost or added twice, the comparison below would fail.
  release()
  await button('Continue loading').click()
  await progress('Full input loaded.')
  const text = await page.evaluate<string>(`document.querySelector('.input-text').textContent`)
  // Compared outside `expect`, so a failure prints `false` and not two texts of 4 MiB.
  expect(text === run.input?.file.toString()).toBe(true)

  await button('Close').click()
  const releaseLate = await openInput()
  // The input expires while a part is held, so the reading finds out in the middle and not on
  // opening.
  await send(`/${run.id}`, { event: 'expire' })
  releaseLate()
  await progress('Full input expired. Inline input remains available in the Run history.')
  await button('Close').click()
  await page.getByText('Full input expired. Inline input remains.', { exact: true }).waitFor()
})
