/*
 * Makes the sample deployment answer like a newer one, which says more than the pages know, or
 * like an older one, which says less, and walks through the pages in both cases. The answers are
 * rewritten on their way out by functions that go through lists and records recursively. VERSIONS
 * has to be applied before anybody enters, so that the first answers are changed too. The last
 * test looks at the opposite direction: what the pages didn't understand must be in what they send
 * back.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { isRecord, parseJson, recordOf } from '@shared/json/records'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()

/** What nobody knows yet. */
const MORE = { hologram: { depth: [3] } }

/**
 * These three look at the last word of a member's name: "id" and "workflow_id" match here, "paid"
 * doesn't.
 */
const ID = /(^|_)id$/i
const FORM = /(^|_)(kind|type|status|state|role|level|mode|outcome|classification)$/i
const NAME = /(^|_)(name|title|label)$/i

/** The same record once more, with other names, and of a kind and in a state that nobody knows. */
function another(value: unknown, member = ''): unknown {
  // Entries of a list are passed on without a name, so plain strings in lists stay as they are,
  // while records in them are changed by their own members.
  if (Array.isArray(value)) return value.map((each) => another(each))
  if (isRecord(value))
    return Object.fromEntries(
      Object.entries(value).map(([name, each]) => [name, another(each, name)]),
    )
  if (typeof value !== 'string') return value
  // The length stays the same: "a1b2c3d4" becomes "a1b20000". The copy thereby differs from its
  // model, with which it shares a list.
  if (ID.test(member)) return value.replace(/.{4}$/, '0000')
  // With the line above, a record with the status "open" and the title "Plan" gets the status
  // "hologram" and the title "Another Plan". Other strings stay, so dates and addresses remain
  // readable.
  return FORM.test(member) ? 'hologram' : NAME.test(member) ? `Another ${value}` : value
}

/** Says more in every record, and has one more at the end of every list. */
function newer(answer: unknown): unknown {
  if (Array.isArray(answer)) {
    // A log that counts its entries has no room for it.
    const last = answer.filter((each) => isRecord(each) && !('seq' in each)).slice(-1)
    // The copy is added before newer goes through the entries, so it gets the unknown member as
    // well. A list of the names A and B becomes A, B and "Another B", all three with a hologram.
    // Empty lists and lists of plain values don't grow.
    return [...answer, ...last.map((record) => another(record))].map(newer)
  }
  if (!isRecord(answer)) return answer
  const members = Object.entries(answer).map(([name, member]) => [name, newer(member)])
  // MORE comes last and isn't passed through newer itself. Whatever the record held under that
  // name, it ends up with exactly this value, which the last test relies on.
  return { ...Object.fromEntries(members), ...MORE }
}

/** By these a null tells something. */
const TELLING = new Set(['id', 'definition_id', 'owner_user_id', 'provider_config_id'])

/** Leaves out whatever is null. */
function older(answer: unknown): unknown {
  if (Array.isArray(answer)) return answer.map(older)
  if (!isRecord(answer)) return answer
  // Only null is left out; false, 0 and empty strings stay. A record with the id null, the note
  // null and the name A keeps its id and its name. A null within a list stays too, as it has no
  // name to be left out by.
  const members = Object.entries(answer).filter(
    ([name, each]) => each !== null || TELLING.has(name),
  )
  return Object.fromEntries(members.map(([name, member]) => [name, older(member)]))
}

// Runs of agents are read strictly, and tokens are no matter of pages.
const ANSWERS = /^\/v1\/(?!agent-runs|auth\/refresh)/
/** What older deployments lack. */
const LATER =
  /^\/v1\/(access|auto-review-rules|calendar|admin\/(ai-(auto|default|model|small)|apps|billable|error|mcp|token))/

/**
 * Each of these changes the deployment for good, since the faults never run out.
 */
const VERSIONS = {
  newer({ faults }: SampleDeployment) {
    faults.add({ path: ANSWERS, change: newer, times: Infinity })
  },
  older({ faults, settings }: SampleDeployment) {
    Object.assign(settings, {
      accessManagement: 'absent',
      blueprints: 'absent',
      publicCapability: false,
      runsOnEventSocket: false,
      telegramBot: null,
      workflowCentre: false,
      workflowProtocol: 2,
    })
    // As good as a 404, which the sample deployment answers for whatever is absent.
    faults.add({ path: LATER, answer: { status: 405 }, times: Infinity })
    faults.add({ path: ANSWERS, change: older, times: Infinity })
  },
}

/** Something on each page of a newer deployment, and of an older one where that has such a page. */
const PAGES: Record<string, [address: string, newer: string, older?: string][]> = {
  maria: [
    ['/', 'Another Warehouse move', 'Warehouse move'],
    ['/inbox', 'Another Ines Carvalho', 'Ines Carvalho'],
    ['/files', 'Another Operations', 'Operations'],
    ['/calendar', 'Another Third plug', 'Calendar needs a newer Loomwell server.'],
    ['/agents?runs=1', 'Collect the questions', 'Collect the questions'],
    ['/recordings', 'No recordings yet', 'No recordings yet'],
    ['/agents', 'Another Translator', 'Portuguese, German and Swedish'],
    ['/file-drop', 'Drop', 'Drop'],
    ['/schedules', 'Another Ask for the first print', 'Book the photographer'],
    ['/workflows', 'Another Reseller price list', 'Reseller price list'],
    ['/workflows/:run', 'Another Closed without an answer'],
    ['/workflows?view=log', 'Another File supplier invoices'],
    ['/settings?section=account', 'Change password', 'Change password'],
    ['/settings?section=apps', 'Another Stock list', 'Stock list'],
    ['/settings?section=chat', 'Suggested follow-ups', 'Suggested follow-ups'],
    ['/settings?section=auto-review-rules', 'Notes of mine', 'not available on this Deployment'],
    ['/settings?section=speech', 'Transcription Models', 'Transcription Models'],
    ['/settings?section=meetings', 'Meeting Capture', 'Meeting Capture'],
    ['/settings?section=general', 'Font size', 'Font size'],
    ['/settings?section=disclaimer', 'Short, focused prompts', 'Short, focused prompts'],
  ],
  admin: [
    ['/admin?section=users', 'Another Jonas Weber', 'Jonas Weber'],
    ['/admin?section=invitations', 'No invites yet.'],
    ['/admin?section=email', 'hello@northlight.example', 'hello@northlight.example'],
    ['/admin?section=registration', 'Allowed email domains', 'Allowed email domains'],
    ['/admin?section=workspace-apps', 'Another Stock list', 'Google SSO'],
    ['/admin?section=web-search', 'Another Exa', 'Exa'],
    ['/admin?section=branding', 'Display name', 'Display name'],
    ['/admin?section=error-reporting', 'Reporting status', 'unavailable on this Deployment'],
    ['/admin?section=ai-general', 'OpenRouter Decisions API', 'Northlight AI · lumen-2'],
    ['/admin?section=ai-providers-list', 'Another Northlight AI', 'Northlight AI'],
    ['/admin?section=token-usage', 'tokens shown', 'reports are not available'],
    ['/admin?section=billable-turns', 'billable turns shown', 'reports are not available'],
    ['/admin?section=oauth-google', 'Google callback URL', 'Google callback URL'],
    ['/admin?section=oauth-microsoft', 'Redirect URI', 'Redirect URI'],
    ['/admin?section=access-roles', 'Another Hiring'],
    ['/admin?section=access-spaces', 'Another People'],
    ['/admin?section=access-people', 'Another Jonas Weber'],
    ['/admin?section=security-log', 'Another access.role_create'],
    ['/admin?section=mcp-connection-log', 'Another Old notes'],
    ['/admin?section=company-rules', 'Nothing that names a customer'],
    ['/admin?section=user-rules', 'Find user'],
  ],
}

/** As a link does. */
const show = (page: Page, address: string) =>
  page.evaluate(
    `history.pushState(null, '', '${address}'), dispatchEvent(new PopStateEvent('popstate'))`,
  )

it.each(['newer', 'older'] as const)(
  'shows every page of a deployment that is %s',
  async (version) => {
    VERSIONS[version](site.deployment)
    // Stands in for ":run" in the addresses, which becomes the workflow's id, "/runs/" and the id
    // of the run.
    const run = site.deployment.data.workflowRuns.runs.at(-1)
    for (const [person, pages] of Object.entries(PAGES)) {
      // One page serves all addresses of a person. They are shown without loading it anew, so
      // whatever one of them leaves behind is still there for the next.
      const page = await site.enter('/', { person })
      for (const [address, ofNewer, ofOlder] of pages) {
        const text = version === 'newer' ? ofNewer : ofOlder
        // A page without a third entry has no counterpart in an older deployment and is passed
        // over.
        if (!text) continue
        await show(page, address.replace(':run', `${run?.workflow_id}/runs/${run?.id}`))
        // An event of a type that nobody knows reaches the page while it is being shown, and must
        // not disturb it.
        site.deployment.sockets.emit({ type: 'hologram', channel: 'hologram', cursor: 3 })
        // Settings are looked at in their panel alone, so that the same words in a menu beside it
        // don't count.
        const shown = page.locator(address.includes('section') ? '.settings-panel' : 'main')
        await shown.getByText(text).filter({ visible: true }).first().waitFor()
        // A missing member that is put into a text or a sum shows up as one of the last two words.
        expect(await shown.innerText(), address).not.toMatch(/unexpected answer|undefined|NaN/)
      }
    }
  },
)

it('sends back what only a newer deployment knows of a record that is saved whole', async () => {
  const { data } = site.deployment
  const { aiProviders, workflows } = data
  const choice = { provider_config_id: aiProviders[0]?.id, model: 'lumen-2', reason: 'All of it' }
  const change = { enabled: true, choices: [choice], router: { kind: 'blend' } }
  // Set before the answers are changed, so that newer can work on it. The single choice becomes
  // two, the second being its copy, while the router stays "blend" because newer leaves the
  // existing strings of a record alone.
  Object.assign(data, { modelChoice: { ...data.modelChoice, ...change } })
  VERSIONS.newer(site.deployment)
  // Gives the bodies of the saved changes to matching paths, in the order of the requests.
  const changes = (path: RegExp) =>
    site.deployment.traffic.requests
      .filter((request) => request.method === 'PATCH' && path.test(request.path))
      .map(({ body }) => recordOf(body))

  const admin = await site.enter('/admin?section=ai-general', { person: 'admin' })
  await admin.getByText('Blend').waitFor()
  await admin.getByRole('button', { name: 'Automatic model selection' }).click()
  await admin.getByRole('button', { name: 'Save choices' }).click()
  // The list has to match in length as well: one request with two choices, both with the member
  // that the page doesn't know.
  await expect
    .poll(() => changes(/model-choice/))
    .toMatchObject([{ choices: [MORE, MORE], router: { kind: 'blend', ...MORE } }])

  const page = await site.enter('/agents')
  await page.getByRole('button', { name: /^Researcher / }).press('Enter')
  // The first Enter moves the focus, and this one presses whatever has received it, which leads to
  // the dialog.
  await page.keyboard.press('Enter')
  const agent = page.getByRole('dialog', { name: 'Edit Researcher draft' })
  await agent.getByLabel('Description').fill('Reads first')
  await agent.getByLabel('Name').press('Enter')
  // Only the description was changed by hand. The three nested records come along because the
  // agent is saved whole, and they must not lose what the page didn't understand.
  await expect
    .poll(() => changes(/agents/))
    .toMatchObject([{ capabilities: MORE, model_policy: MORE, thinking_policy: MORE }])

  await show(page, `/workflows/${workflows.of()[0]?.id}`)
  await page.locator('.workflow-card').nth(1).click()
  await page.getByLabel('Label').first().fill('Collect it')
  await page.getByRole('button', { name: 'Save changes' }).click()
  // The draft travels as text within the body, so it is parsed before the comparison. Until the
  // request has been made there is no draft to parse, which is why the first check polls; the two
  // after it then read the same request.
  const graph = () => recordOf(parseJson(String(changes(/workflows/)[0]?.draft_yaml)))
  await expect.poll(graph).toMatchObject({ ...MORE, trigger: MORE })
  expect(graph().nodes).toContainEqual(expect.objectContaining({ label: 'Collect it', ...MORE }))
  // The node that newer has added at the end is of a type the page can't know. It has to be sent
  // back rather than dropped.
  expect(graph().nodes).toContainEqual(expect.objectContaining({ type: 'hologram', ...MORE }))
})
