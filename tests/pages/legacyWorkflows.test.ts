/*
 * Tests the pages for workflows and their runs on a deployment whose workflow centre is switched
 * off. Each test picks a workflow or run from the deployment's data, opens the page for it and
 * compares what is shown with that same object afterwards. Lost answers, changes made elsewhere
 * and the steps of a run are brought about from the test.
 */
import { expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite({ workflowCentre: false })
const data = () => site.deployment.data

const workflowNamed = (title: string) => {
  const workflow = data()
    .workflows.of()
    .find((each) => each.title === title)
  if (!workflow) throw new Error(`There is no workflow ${title}.`)
  return workflow
}

async function open(path: string) {
  const page = await site.enter(path)
  return { page, button: (name: string) => page.getByRole('button', { name, exact: true }) }
}

it('leads to a run older than all that are listed, and names no protocol', async () => {
  const runs = data().workflowRuns.runs.filter(
    ({ workflow_title }) => workflow_title === 'File supplier invoices',
  )
  // The earliest comes first, and toSorted leaves the list it is called on in its order.
  const oldest = runs.toSorted((a, b) => a.accepted_at.localeCompare(b.accepted_at))[0]
  const { page, button } = await open(`/workflows?run_id=${oldest?.id}`)
  await page.getByText('#1 · Schedule Trigger accepted').waitFor()
  const entries = page.getByRole('region', { name: 'Workflow Runs' }).locator('[aria-pressed]')
  // The run from the address is shown although the list has not reached that far: 51 entries at
  // first, 60 once older ones are loaded.
  await expect.poll(() => entries.count()).toBe(51)
  await button('Older Runs').click()
  await expect.poll(() => entries.count()).toBe(60)
  const asked = site.deployment.traffic.requests.filter(({ path }) =>
    path.startsWith('/v1/workflow'),
  )
  // Makes the next check mean something, since an empty list would pass it too.
  expect(asked.length).toBeGreaterThan(3)
  expect(asked.filter(({ query }) => new Map(query).has('protocol'))).toEqual([])
})

it('publishes one version, although nobody heard that it was there', async () => {
  const workflow = workflowNamed('Weekly launch report')
  const count = workflow.versions.length
  const { page, button } = await open('/workflows')
  await page.getByText('Weekly launch report').click()
  // The version is published, but the page does not hear of it. Nine times covers repeated tries,
  // so the failure lasts until it is cleared.
  site.deployment.faults.add({ path: /\/publish$/, cut: 'answer', times: 9 })
  await button('Publish').click()
  await page.getByRole('alert').waitFor()
  site.deployment.faults.clear()
  await button('Publish').click()
  await page.getByText(`Live · v${count + 1}`).waitFor()
  // One more than before, not two: the second press has to settle on the version that the first
  // one made.
  expect(workflow.versions).toHaveLength(count + 1)
  const validated = site.deployment.traffic.requests.filter(({ path }) =>
    path.endsWith('/draft/validate'),
  )
  // Once for each press of Publish.
  expect(validated).toHaveLength(2)
})

it('gets over a change that somebody made elsewhere', async () => {
  const workflow = workflowNamed('Reseller price list')
  const { page, button } = await open('/workflows')
  await page.getByText('Reseller price list').click()
  await button('Select Write the list').waitFor()
  // Changes the draft behind the page, which still shows the step under its old name.
  data().workflows.write(workflow, workflow.draft_yaml.replace('Write the list', 'Write it anew'))
  await button('Publish').click()
  await page.getByRole('alert').waitFor()
  // The failed attempt has brought in the other draft, and the second press publishes that one.
  await button('Select Write it anew').waitFor()
  await button('Publish').click()
  await expect.poll(() => workflow.has_draft_changes).toBe(false)
})

it('stops, continues and answers runs', async () => {
  const run = data().workflowRuns.runs.find(({ status }) => status === 'needs_attention')
  if (!run) throw new Error('Every run is well.')
  // Keeps the run from going on by time, so that it moves when step() is called below.
  run.stepMs = null
  const { page, button } = await open(`/workflows?run_id=${run.id}`)
  await button('Continue Workflow Run').click()
  await page.getByText('#4 · Run continued').waitFor()
  data().workflowRuns.step(run)
  data().workflowRuns.step(run)
  // The steps were taken in the data; the page is made to fetch the run before the choice is
  // looked for.
  await button('Refresh Workflow Runs').click()
  await button('Review choice Write it again').click()
  await page.getByText('again → draft').waitFor()
  await button('Stop Workflow Run').click()
  await page
    .getByText('Workflow Run is stopping. An in-flight action may still finish.')
    .waitFor({ state: 'attached' })
  expect(run.stop_requested_at).not.toBeNull()
})
