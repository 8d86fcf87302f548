/// <reference types="vite/types/importMeta.d.ts" />
import { DAY, HOUR, isoTime, MINUTE, SECOND } from '../clock.ts'
import type { Person } from '../data/people.ts'
import type { WorkflowRun } from '../data/workflowRuns/run.ts'
import { type RunStart, STEP_MS } from '../data/workflowRuns/store.ts'
import type { Workflow } from '../data/workflows.ts'
import { stableId } from '../ids.ts'
import type { PastClock } from '../pastClock.ts'
import type { World } from '../world.ts'
import type { Team } from './people.ts'

const drafts = import.meta.glob<string>('./workflows/*.yaml', {
  query: '?raw',
  import: 'default',
  eager: true,
})

const CLAIM = 'Lamp 2-100 flickers since Sunday. Bought in Porto, order 48113.\nJoana Reis'

/** Some are kept in files, and some of the older kind are not. What they have done is in their logs. */
export async function seedWorkflows(world: World, past: PastClock, { maria, tomas }: Team) {
  const { clock, data } = world
  const { knowledge, workflowRuns, workflows } = data
  const now = clock.now()

  function add(owner: Person, name: string, days: number, versions: number, path?: string) {
    const file = path ? knowledge.open(path, owner).node : undefined
    // The text comes from the document if there is a path, else from the draft whose file bears
    // the workflow's name; a name without a draft gives an empty text.
    const text = file?.content ?? drafts[`./workflows/${name}.yaml`] ?? ''
    const workflow = workflows.add(owner, { id: stableId(`workflow ${name}`), text, file })
    // Publishes the same text once per version, so 11 gives eleven versions alike. With 0 nothing
    // is published, and the workflow stays a draft.
    for (let saved = 0; saved < versions; saved += 1) workflows.publish(workflow)
    workflow.status = versions > 0 ? 'live' : 'draft'
    // Set after publishing, so that the age given by the caller is the one that stays.
    workflow.updated_at = isoTime(now - days * DAY)
    return workflow
  }
  const report = add(maria, 'Weekly launch report', 1, 4)
  const claims = add(maria, 'Answer warranty requests', 2, 11)
  data.webhooks.provision(claims)
  data.webhooks.addKey(claims, 'Form on our web site')
  const invoices = add(maria, 'File supplier invoices', 6, 2)
  add(maria, 'Welcome new resellers', 17, 0)
  const prices = add(maria, 'Reseller price list', 30, 3)
  const carriersFile = 'engineering/Workflows/Carrier prices.wf.yaml'
  const carriers = add(maria, 'Carrier prices', 14, 3, carriersFile)
  const stockFile = 'operations/Support/Weekly stock.wf.yaml'
  add(tomas, 'Weekly stock', 20, 1, stockFile)
  // Tomás has taken it over, and what it did for Maria is still there.
  const text = knowledge.open(stockFile, tomas).node.content
  // Gets no file and no fixed id, unlike the one Tomás has. It is removed at once, but the object
  // is kept, because a run is started from it below.
  const formerStock = workflows.add(maria, { text })
  workflows.publish(formerStock)
  workflows.remove(formerStock)

  // Must lie before the oldest run. That one is 7 days old, which leaves a day to spare.
  const beginning = now - 8 * DAY
  /** A run with its whole history. `happens` is what people or misfortune did to it half a minute later. */
  function ran(
    workflow: Workflow,
    ago: number,
    start: Partial<RunStart> = {},
    happens?: (run: WorkflowRun) => void,
  ) {
    // Turns an age into a delay from the beginning: a run 2 hours old starts 190 hours after it,
    // one 7 days old after 24 hours.
    past.after(now - ago - beginning, () => {
      const id = stableId(`run ${workflow.title} ${ago}`)
      // What the caller passes comes last and wins, so a run can bring its own id, its own source,
      // or `stepMs: null` instead of the usual pace.
      const run = workflowRuns.start(workflow, { id, source_kind: 'schedule', ...PACE, ...start })
      // Half a minute is shorter than the 57 seconds of a step, so this comes before the first of
      // them has passed.
      if (happens) past.after(30 * SECOND, () => happens(run))
    })
  }
  const answerLater = (run: WorkflowRun, choice: string, response_text: string | null) =>
    past.after(6 * MINUTE, () => {
      // Read before the answer is given, so that it is the notice of the wait being answered,
      // whatever `respond` does to the waits.
      const notice = run.waits.at(-1)?.notice
      workflowRuns.respond(run, { choice, response_text })
      if (notice) Object.assign(notice, { status: 'retracted', read_at: isoTime(clock.now()) })
    })

  // The calls inside only put runs on the past clock. They take place while it is relived from the
  // beginning, so their order here doesn't matter, only their ages do.
  await past.relive(beginning, () => {
    ran(report, 7 * DAY, {}, (run) => answerLater(run, 'send', 'Thank you.'))
    ran(report, 2 * HOUR)
    ran(prices, 3 * HOUR, { id: stableId('run prices') }, (run) =>
      answerLater(run, 'change', 'Name last year’s prices, too.'),
    )
    ran(formerStock, 74 * HOUR, { id: stableId('run stock'), tellsResult: true })
    const webhook = { source_kind: 'webhook', input_text: CLAIM } as const
    ran(claims, 20 * MINUTE, webhook, (run) => workflowRuns.step(run, 'unfinished'))
    ran(carriers, 9 * HOUR, { stepMs: null }, (run) =>
      workflowRuns.failBeforeStart(run, 'The web search could not be reached'),
    )
    // Every second hour from 1 to 119 makes 60 runs. The one that goes badly has to be an odd
    // hour, or the loop would never meet it.
    for (let hours = 1; hours < 120; hours += 2) {
      const fails = hours === 25 ? (run: WorkflowRun) => workflowRuns.step(run, 'badly') : undefined
      ran(invoices, hours * HOUR, {}, fails)
    }
  })
  // Whoever watches them from now on has less patience.
  for (const run of workflowRuns.runs) run.stepMs = STEP_MS
}

const PACE = { stepMs: 57 * SECOND }

/** A workflow of this name has written something, and waits for its person. */
export function askForReview({ data }: Pick<World, 'data'>, owner: Person, title: string) {
  const draft = drafts['./workflows/Reseller price list.yaml'] ?? ''
  // JSON quoting keeps the line valid YAML when the title has a colon or quotation marks: Prices:
  // May becomes name: "Prices: May".
  const text = draft.replace(/^name: .*$/m, `name: ${JSON.stringify(title)}`)
  const workflow = data.workflows.add(owner, { text })
  data.workflows.publish(workflow)
  const run = data.workflowRuns.start(workflow, { source_kind: 'manual', tellsResult: true })
  // Steps by hand until the run waits for an answer. The draft must contain such a wait, or this
  // would not end.
  while (run.waits.length === 0) data.workflowRuns.step(run)
  return run
}
