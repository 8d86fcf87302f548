/*
 * Takes people's paths through the list of workflows, the editor, the Builder chat and the Flow
 * Log, in a browser against the sample deployment. Tests act by role and label, and many then read
 * the deployment's data to see what was really kept. Some write to that data themselves, to play
 * the Builder or somebody else who edits meanwhile. Faults lose or refuse answers after a press,
 * which shows whether trying again does the thing twice.
 */
import { expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite({ pace: 5 })
const data = () => site.deployment.data

async function openWorkflows() {
  const page = await site.enter('/workflows')
  return page
}

it('keeps what a person types and what the Builder draws, and makes a version of both', async () => {
  const page = await openWorkflows()
  await page.getByLabel('Search workflows').fill('launch')
  await page.getByRole('link', { name: 'Weekly launch report', exact: true }).click()

  // From step to step by the keys, as the routes lead.
  const step = (name: string) => page.getByRole('button', { name: `Select ${name}` })
  // The arrows start from the card that has the focus, so the first one gets it by hand.
  // `ArrowRight` then goes along the route, and Enter opens the step reached.
  await step('Collect what is open').focus()
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Enter')
  await page.getByLabel('Label').waitFor()
  // Once more, and on into the form of that step.
  await page.keyboard.press('Enter')
  // These keys go to whatever has the focus, which the second Enter has moved into 'Label'.
  // Selecting all makes the typed name replace the old one, and the card takes it on before
  // anything is saved.
  await page.keyboard.press('Control+A')
  await page.keyboard.type('Write half a page')
  await step('Write half a page').waitFor()
  await page.keyboard.press('Escape')
  const focused = page.locator(':focus')
  await expect.poll(() => focused.getAttribute('aria-label')).toBe('Select Write half a page')

  const workflow = data()
    .workflows.of()
    .find(({ title }) => title === 'Weekly launch report')
  if (!workflow) throw new Error('The workflow is gone.')
  // Changes the draft in the deployment while the page holds an unsaved label of another step. The
  // save then meets a draft that the page has not read and raises the alert, and both edits are on
  // the page before the retry.
  data().workflows.write(
    workflow,
    workflow.draft_yaml.replace('Approve the report', 'Read it first'),
  )
  const save = page.getByRole('button', { name: 'Save changes' })
  await save.click()
  await page.getByRole('alert').waitFor()
  await step('Read it first').waitFor()
  expect(await page.getByLabel('Label').inputValue()).toBe('Write half a page')

  await page.getByRole('button', { name: 'Retry' }).click()
  await page.getByText('Saved version 5').waitFor()
  // The number on the page equals the count of versions, so the save that raised the alert left
  // none behind.
  expect(workflow.versions).toHaveLength(5)
  expect(workflow.draft_graph.nodes.map(({ label }) => label)).toEqual(
    expect.arrayContaining(['Write half a page', 'Read it first']),
  )

  await page.getByRole('link', { name: 'Workflows' }).first().click()
  expect(await page.getByLabel('Search workflows').inputValue()).toBe('launch')
})

it('has edits back after the page was left, and runs a webhook with a text', async () => {
  const page = await openWorkflows()
  const open = () => page.getByRole('link', { name: 'Answer warranty requests', exact: true })
  await open().first().click()
  await page.getByRole('button', { name: 'Select Check the claim' }).click()
  // Nothing saves this label before the link leads away, so the card found on return has it from
  // what was kept of the unsaved edits.
  await page.getByLabel('Label').fill('Check it twice')
  await page.getByRole('link', { name: 'Workflows' }).first().click()
  await open().first().click()
  await page.getByRole('button', { name: 'Select Check it twice' }).waitFor()
  await page.getByRole('button', { name: 'Workflow actions' }).click()
  await page.getByRole('menuitem', { name: 'Discard changes' }).click()
  await page.getByRole('button', { name: 'Select Check the claim' }).waitFor()

  await page.getByRole('button', { name: 'Run', exact: true }).click()
  await page.getByLabel('Text input').fill('The lamp flickers.')
  // The page behind has a Run button as well, so this one is looked for in the dialog. The dialog
  // is gone before the runs are read, as the last of them has to be the new one.
  await page.getByRole('dialog').getByRole('button', { name: 'Run' }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(data().workflowRuns.runs.at(-1)?.input?.text).toBe('The lamp flickers.')
})

it('does again what has failed', async () => {
  const page = await openWorkflows()
  await page.getByRole('link', { name: 'File supplier invoices', exact: true }).click()
  const { faults } = site.deployment
  faults.add({ path: /\/activation$/, answer: { status: 503 } })
  await page.getByRole('button', { name: 'Active workflow' }).click()
  // A fault without `times` is for one request, so the next try goes through. 'Retry' repeats what
  // failed last: the switch here, the start of a run further down.
  await page.getByRole('button', { name: 'Retry' }).click()
  await page.getByText('Inactive', { exact: true }).waitFor()
  faults.add({ path: /\/run$/, answer: { status: 503 } })
  await page.getByRole('button', { name: 'Run', exact: true }).click()
  await page.getByRole('button', { name: 'Retry' }).click()
  await page.waitForURL(/\/runs\//)
})

it('turns a draft with issues into one that can run, by its forms', async () => {
  const page = await openWorkflows()
  await page.getByRole('link', { name: 'Welcome new resellers', exact: true }).click()
  const openStep = async (name: string) => {
    await page.getByRole('button', { name: `Select ${name}` }).focus()
    await page.keyboard.press('Enter')
  }
  await page.getByRole('tab', { name: 'Flow Log' }).click()
  await page.getByRole('button', { name: '3 issues' }).press('Enter')
  await page.getByRole('button', { name: 'Open schedule' }).press('Enter')
  await page.locator('.workflow-form:focus').waitFor()
  await page.getByLabel('Schedule cadence').selectOption('Recurring')
  await page.getByLabel('Repeat').selectOption('Weekly')
  await page.getByRole('button', { name: 'Thu' }).click()
  await page.getByRole('button', { name: 'Mon' }).click()
  await page.getByLabel('Time').fill('09:30')

  await openStep('Write the welcome')
  await page.getByLabel('Search Spaces').fill('brand')
  // By its name, as people do: a press there gives the focus to what is around it.
  await page.locator('.reference-picker').getByText('Brand', { exact: true }).click()
  await page.keyboard.press('Escape')

  await openStep('Send it')
  await page.getByLabel('Workflow email sending account').selectOption({ index: 1 })
  await page.getByRole('button', { name: 'Carriers' }).click()
  await page.getByRole('button', { name: 'Google None enabled' }).click()
  await page.getByLabel('Google Contacts').selectOption('Read')

  await page.getByRole('button', { name: 'Save changes' }).click()
  await page.getByText('Saved version 1').waitFor()
  const graph = data()
    .workflows.of()
    .find(({ title }) => title === 'Welcome new resellers')
    ?.versions.at(-1)?.graph
  // Days count from Monday as 0: Thu and Mon, pressed in that order, are kept as [0, 3]. Of 09:30
  // the hour alone is compared, since `toMatchObject` passes over properties that are not named.
  expect(graph?.trigger).toMatchObject({
    cadence: { kind: 'recurring', recurrence: { type: 'weekly', weekdays: [0, 3], hour: 9 } },
  })
  // Arrays have to agree in length even with `toMatchObject`, so these are exactly three steps in
  // this order. `{ id: 'read' }` holds the place of the step that the test left alone.
  expect(graph?.nodes).toMatchObject([
    { agent: { scope: { spaces: ['brand'] } } },
    { id: 'read' },
    {
      agent: {
        capabilities: {
          email_provider: 'gmail',
          google_contacts: 'read_only',
          mcp_connectors: [expect.any(String)],
        },
      },
    },
  ])
})

it('builds a workflow by chat, which is saved once and switched on', async () => {
  const page = await openWorkflows()
  await page.getByRole('button', { name: 'New workflow' }).first().click()
  const field = page.getByLabel('Workflow Builder message')
  // The keyboard types into whatever has the focus, so the test waits until the field has got it
  // by itself.
  await expect.poll(() => field.evaluate((element) => element.matches(':focus'))).toBe(true)
  await page.keyboard.type('Every Monday, write a report about the launch.')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Select Write it down' }).waitFor()
  await page.getByText('Weekly report has these steps now').waitFor()

  const { faults, traffic } = site.deployment
  // Browsers send anew by themselves what was cut before its first byte.
  faults.add({ path: /\/save$/, cut: 'answer', afterBytes: 5 })
  const save = page.getByRole('button', { name: 'Save changes' })
  await save.click()
  await page.getByRole('alert').waitFor()
  // The first save was done although its answer broke off after 5 bytes. This press sends an equal
  // body, and the deployment makes one version of both.
  await save.click()
  await page.getByText('Saved version 1').waitFor()
  const workflow = data()
    .workflows.of()
    .find(({ title }) => title === 'Weekly report')
  const [first, second] = traffic.to('POST', `/v1/workflows/${workflow?.id}/save`)
  expect(second?.body).toEqual(first?.body)
  expect(workflow?.versions).toHaveLength(1)
  await page.getByRole('button', { name: 'Active workflow' }).click()
  await page.getByText('Active', { exact: true }).waitFor()
  expect(workflow?.status).toBe('live')

  const answer = page.getByText('Weekly report has these steps now')
  const dialog = page.getByRole('dialog', { name: 'Clear Workflow Builder chat' })
  await page.getByRole('button', { name: 'Clear chat' }).click()
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('button', { name: 'Clear chat' }).click()
  expect(await answer.count()).toBe(1)
  await dialog.getByRole('button', { name: 'Confirm' }).click()
  await answer.waitFor({ state: 'detached' })
})

it('lets the Builder edit alone, and mend a draft that cannot be read while unsaved edits wait', async () => {
  const page = await openWorkflows()
  await page.getByRole('link', { name: 'Reseller price list', exact: true }).click()
  await page.getByRole('button', { name: 'Select Write the list' }).click()
  const workflow = data()
    .workflows.of()
    .find(({ title }) => title === 'Reseller price list')
  if (!workflow) throw new Error('The workflow is gone.')
  // No Builder is at work at this point: the test reports the states of a job itself. 'running'
  // locks the form, 'succeeded' opens it again.
  const tellJob = (status: string) =>
    data().workflowBuilder.append(workflow, 'job_status', { status }, 'job')
  tellJob('running')
  await page.getByText('Builder is editing the workflow…').waitFor()
  expect(await page.getByLabel('Label').isDisabled()).toBe(true)
  tellJob('succeeded')
  // `fill` waits until the field can be edited, so no other wait for the end of the job is needed.
  await page.getByLabel('Label').fill('List the prices')
  // The brace is opened and not closed, which is no valid YAML. It is written after the label was
  // changed, so that an unsaved edit is waiting when the save finds the broken draft.
  data().workflows.write(workflow, `${workflow.draft_yaml}\n  - {`)
  await page.getByRole('button', { name: 'Save changes' }).click()
  await page.getByRole('region', { name: 'Invalid Workflow Draft' }).waitFor()
  await page.getByRole('tab', { name: 'Builder', exact: true }).click()
  await page.getByLabel('Workflow Builder message').fill('Mend it.')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Select List the prices' }).waitFor()
})

it('shows the secret of a webhook key once, and closes it only by its buttons', async () => {
  const page = await openWorkflows()
  await page.getByRole('link', { name: 'Answer warranty requests', exact: true }).first().click()
  await page.getByRole('button', { name: 'Select Warranty form' }).click()
  await page.getByLabel('Key label').fill('Shop in Porto')
  await page.keyboard.press('Enter')
  const dialog = page.getByRole('dialog', { name: 'One-time Webhook key' })
  await dialog.waitFor()
  // Neither a key nor another page takes it away.
  await page.keyboard.press('Escape')
  await page.goBack()
  // Read after Escape and the way back, so it also shows that the dialog outlived both.
  const secret = await dialog.locator('code').innerText()
  await dialog.getByRole('button', { name: 'Done' }).click()
  await page.goForward()

  await page.getByRole('button', { name: 'Select Warranty form' }).click()
  const url = await page.getByText(/public\/webhooks/).innerText()
  const headers = { 'X-API-KEY': secret, 'Content-Type': 'text/plain' }
  expect((await fetch(url, { method: 'POST', headers, body: 'It hums.' })).status).toBe(202)
  await page.getByRole('button', { name: 'Revoke Shop in Porto' }).click()
  await page.getByRole('button', { name: 'Revoke key' }).click()
  // The second request waits for this, or it could arrive before the key is revoked and get 202
  // once more.
  await page.getByRole('button', { name: 'Revoke Shop in Porto' }).waitFor({ state: 'detached' })
  expect((await fetch(url, { method: 'POST', headers, body: 'It hums.' })).status).toBe(401)
})

it('leads the keyboard on after a lost answer to a new webhook key', async () => {
  const page = await openWorkflows()
  await page.getByRole('link', { name: 'Answer warranty requests', exact: true }).first().click()
  await page.getByRole('button', { name: 'Select Warranty form' }).click()
  await page.getByLabel('Key label').fill('Shop in Porto')
  const { faults } = site.deployment
  // Limited to POST, which leaves other requests to the same path alone. The key is made, but its
  // secret is lost with the answer.
  faults.add({ method: 'POST', path: /\/keys$/, cut: 'answer', afterBytes: 5 })
  await page.keyboard.press('Enter')
  const focused = page.locator(':focus')
  // Looks inside whatever has the focus, so it waits for the words and the focus at once. The next
  // Enter relies on that.
  await focused.getByText('Retry key creation').waitFor()
  await page.keyboard.press('Enter')
  await page.getByText('its secret cannot be recovered').waitFor()
  await page.getByRole('button', { name: 'Create another key' }).press('Enter')
  await page.keyboard.type('Shop in Faro')
  expect(await page.getByLabel('Key label').inputValue()).toBe('Shop in Faro')
})

it('offers a step what was connected in the settings meanwhile', async () => {
  const page = await openWorkflows()
  await page.getByRole('link', { name: 'Weekly launch report', exact: true }).click()
  await page.getByRole('button', { name: 'Select Collect what is open' }).click()
  // The list is there before the new server is added. Otherwise 'Harbour' could come with the
  // first loading and prove nothing.
  await page.getByText('Carriers', { exact: true }).waitFor()
  await page.getByRole('button', { name: /^Account menu/ }).click()
  await page.getByRole('menuitem', { name: 'Settings' }).click()
  await page.getByRole('tablist', { name: 'Account settings' }).waitFor()
  const [maria] = data().people
  if (!maria) throw new Error('Maria is gone.')
  data().toolServers.add(
    { name: 'Harbour', url: 'https://harbour.example/mcp', headers: {} },
    maria,
  )
  await page.keyboard.press('Escape')
  await page.getByText('Harbour', { exact: true }).waitFor()
})

it('starts a workflow once when no answer comes, and again once that run was seen', async () => {
  const page = await openWorkflows()
  const { data, faults } = site.deployment
  const before = data.workflowRuns.runs.length
  const open = () =>
    page.getByRole('link', { name: 'Weekly launch report', exact: true }).first().click()
  const run = page.getByRole('button', { name: 'Run', exact: true })
  // The run is started, but the page gets no whole answer about it. Returns once the notice is
  // there, so the runs can be counted right afterwards.
  const loseAnswer = async () => {
    faults.add({ path: /\/run$/, cut: 'answer', afterBytes: 1 })
    await run.click()
    await page.locator('.workflow-notices').waitFor()
  }
  await open()
  await loseAnswer()
  // Whoever looks at its runs beside the error, and tries again there, means the same one.
  await page.getByRole('tab', { name: 'Flow Log' }).click()
  await page.getByRole('table', { name: 'Runs' }).waitFor()
  await page.getByRole('button', { name: 'Retry' }).click()
  await page.waitForURL(/\/runs\//)
  // One more, not two: 'Retry' beside the error means the run that was started already, and leads
  // to its page.
  expect(data.workflowRuns.runs).toHaveLength(before + 1)

  await page.getByRole('link', { name: 'Flow Log' }).click()
  await loseAnswer()
  // The page of the first run was open before this press, so it started another one, though its
  // answer was lost again.
  expect(data.workflowRuns.runs).toHaveLength(before + 2)
  await page.getByRole('link', { name: 'Workflows' }).first().click()
  await page.getByRole('tab', { name: 'Flow Log' }).click()
  await page.getByRole('table', { name: 'Runs' }).waitFor()
  await page.getByRole('tab', { name: 'Workflows' }).click()
  await open()
  // The table of all runs was opened in between, so the lost one counts as seen, and this press
  // starts a third run instead of repeating the second.
  await run.click()
  await page.waitForURL(/\/runs\//)
  expect(data.workflowRuns.runs).toHaveLength(before + 3)
})

it.each([
  ['/workflows', 'Search workflows', 'No matching workflows'],
  ['/workflows?view=log', 'Search Flow Log', 'No matching runs'],
])('says of %s that there is nothing only once the deployment has said so', async (...place) => {
  const [path, label, nothing] = place
  const page = await site.enter(path)
  const rows = page.getByRole('row', { name: /Weekly launch report/ })
  await rows.first().waitFor()
  await page.getByLabel(label).fill('harbour')
  await page.getByText(nothing).waitFor()

  // The pattern has no end, so it takes in whatever begins with `/v1/workflow`. `Infinity` holds
  // back repeated requests, too, until `answer` is called.
  const answer = site.deployment.faults.hold({ path: /^\/v1\/workflow/, times: Infinity })
  await page.getByLabel(label).fill('')
  // `count` looks once and does not wait. The answers are still held back here, so a text that
  // begins with 'No' would be a guess.
  expect(await page.getByText(/^No /).count()).toBe(0)
  answer()
  await rows.first().waitFor()
})
