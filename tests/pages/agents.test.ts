/*
 * Drives the agents page through a browser and compares what it shows with the data and requests
 * of a sample deployment. Before each test the page is opened afresh into a shared variable, which
 * the locator helpers read whenever they are called, so none of them may run earlier. The tests
 * talk to the builder, edit the drafts that result, and commit or discard them. Faults refuse or
 * hold chosen requests, so that a retry or a reload falls into the middle of the work.
 */
import type { Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'
import { listen } from './listen'

const site = freshWebSite({ pace: 8 })
let page: Page
beforeEach(async () => {
  page = await site.enter('/agents')
})

const builder = () => page.getByRole('textbox', { name: 'Message Agent Builder' })
const log = () => page.getByRole('log', { name: 'Agent Builder timeline' })
const drafts = () => page.getByRole('region', { name: 'Agent drafts' })
const stored = (key: string) => site.deployment.data.agents.find((agent) => agent.key === key)

it('changes an agent by chat while its form is open, and commits both by keyboard', async () => {
  await page.getByRole('button', { name: /^Researcher / }).press('Enter')
  await page.keyboard.press('Enter')
  const form = page.getByRole('dialog', { name: 'Edit Researcher draft' })
  await form.getByLabel('Description').fill('Reads first')

  site.deployment.data.builder.untold = 2
  // The 503 makes the Retry button appear. The second attempt has to get through, or the timeline
  // would not come to its end.
  site.deployment.faults.add({ path: /\/messages$/, answer: { status: 503 } })
  await builder().fill('The researcher names its sources.')
  await builder().press('Enter')
  await page.getByRole('button', { name: 'Retry' }).press('Enter')
  // This asks once and does not poll, so the focus has to be back in the message field by the time
  // the press on Retry returns.
  expect(await builder().evaluate((field) => field.matches(':focus'))).toBe(true)
  await log().getByText('Builder finished.').waitFor()
  const instructions = form.getByLabel('Instructions')
  await expect.poll(() => instructions.inputValue()).toMatch(/names its sources\.$/)
  // The builder has just changed the instructions of the same open form. An update that refilled
  // all the fields would have lost this unsaved text.
  expect(await form.getByLabel('Description').inputValue()).toBe('Reads first')
  await form.getByLabel('Name').press('Enter')
  await drafts().getByText('Agent committed.').waitFor()
  expect(stored('researcher')).toMatchObject({
    description: 'Reads first',
    instructions: expect.stringMatching(/names its sources\.$/),
    draft: null,
  })
})

it('reads out why the builder went no further, and nothing that it has said before', async () => {
  // Listening has to start before the first message, or the first 'Working' would be lacking from
  // the list.
  const heard = await listen(page)
  await builder().fill('The researcher names its sources.')
  await builder().press('Enter')
  await log().getByText('Builder finished.').waitFor()
  await builder().fill('Please fail')
  await builder().press('Enter')
  await log().getByText('Builder failed.').waitFor()
  // The whole list is compared, two entries for each of two messages. Reading out the first answer
  // again in the second turn would make five and fail.
  expect(await heard()).toEqual([
    'Working',
    expect.stringMatching(/ now says so:\s+The researcher names its sources\./),
    'Working',
    expect.stringMatching(/^The model provider does not answer\./),
  ])
})

it('keeps the text of a form through another page, and gives the focus back', async () => {
  await page.getByRole('button', { name: /^Editor / }).click()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  const form = page.getByRole('dialog', { name: 'Edit Editor draft' })
  await form.getByLabel('Description').fill('Half a thought')
  await page.keyboard.press('Escape')
  await form.waitFor({ state: 'detached' })
  // With the focus lost to the body, :focus matches nothing and the count is 0.
  expect(await page.locator(':focus').count()).toBe(1)
  // Whoever commits now would take the half for the whole.
  const commitAll = page.getByRole('button', { name: 'Commit all drafts' })
  await expect.poll(() => commitAll.getAttribute('aria-description')).toMatch(/unsaved changes/)
  await page.getByRole('button', { name: 'Inbox' }).first().click()
  await page.goBack()
  await drafts()
    .getByRole('button', { name: /^Editor Draft version/ })
    .click()
  await drafts().getByRole('button', { name: 'Edit Editor draft' }).click()
  await expect.poll(() => form.getByLabel('Description').inputValue()).toBe('Half a thought')
  await form.getByRole('button', { name: 'Discard' }).click()
  const question = page.getByRole('dialog', { name: 'Discard this draft?' })
  await question.getByRole('button', { name: 'Discard' }).click()
  await drafts().getByText('Draft discarded.').waitFor()
})

it('follows a group of commits over a restart, and offers to repair what has failed', async () => {
  for (const [turn, name] of ['researcher', 'editor', 'market scout'].entries()) {
    await builder().fill(`The ${name} writes short sentences.`)
    await builder().press('Enter')
    await expect.poll(() => builder().inputValue()).toBe('')
    // Each turn waits for its own line: turn 1 needs the second 'Builder finished.', as the first
    // one is still in the timeline.
    await log().getByText('Builder finished.').nth(turn).waitFor()
    await page.getByRole('button', { name: 'Stop Agent Builder' }).waitFor({ state: 'detached' })
  }
  await drafts().getByText('3 pending drafts').waitFor()
  // Only the chat scrolls, and not the page around it.
  const hidden = page
    .locator('.workspace-panel')
    .evaluate((box) => box.scrollHeight - box.clientHeight)
  expect(await hidden).toBe(0)
  const editor = stored('editor')
  // A raised version in the store makes this one draft out of date, so of the three commits one
  // fails.
  if (editor?.lock_version) editor.lock_version += 1
  const { faults, traffic } = site.deployment
  const release = faults.hold({ method: 'GET', path: /commit-groups/ })
  await page.getByRole('button', { name: 'Commit all drafts' }).click()
  // The pattern wants something after the slash, so it matches reading one group and not the POST
  // that creates it.
  const asked = () => traffic.requests.some(({ path }) => /commit-groups\/./.test(path))
  await expect.poll(asked).toBe(true)
  await page.reload()
  // Released after the reload, so the new page has to find the running group by itself.
  release()
  const repair = 'Repair status: 1 commit failed. Fix the retained draft and retry Commit.'
  await drafts().getByText(repair).waitFor()
  // A page that committed again after the reload would make this two.
  expect(traffic.to('POST', '/v1/agents/commit-groups')).toHaveLength(1)
  const left = await page.evaluate<string>('Object.keys(localStorage).join()')
  expect(left).not.toContain('loomwell-agent-commit-group')
})
