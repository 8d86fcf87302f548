import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import { createWay } from '@shared/testing/mishaps'
import { passTimeWith } from '@shared/testing/passTimeWith'
import { createTestClock } from '@shared/testing/testClock'

export type World = Awaited<ReturnType<typeof createWorld>>
export type StoredRun = SampleDeployment['data']['workflowRuns']['runs'][number]

const REQUESTS = [
  { path: /review-response$/ },
  { path: /\/(stop|continue|retry)$/ },
  { path: /review$/ },
  { path: /workflow-runs/ },
]

/** A workflow that asks people again and again, in a deployment whose time passes when somebody lets it. */
export async function createWorld() {
  const clock = createTestClock()
  const deployment = await createSampleDeployment({ clock })
  const { people, workflowRuns, workflows } = deployment.data
  const [maria] = people
  const known = workflows.of().find(({ title }) => title === 'Reseller price list')
  if (!maria || !known) throw new Error('Nobody works here.')
  // Under a name that the team has not given, a step tells how often it was done.
  const text = known.draft_yaml
    .replace('label: Write the list', 'label: Write')
    .replace('next: told', 'next: write')
  const workflow = workflows.add(maria, { text })
  workflows.publish(workflow)
  const { runs } = workflowRuns
  const before = runs.length
  return {
    clock,
    deployment,
    way: createWay(deployment, clock, REQUESTS),
    pass: passTimeWith(clock, [deployment]),

    start: () => workflowRuns.start(workflow, { source_kind: 'manual', stepMs: 500 }),
    runs: (): readonly StoredRun[] => runs.slice(before),

    /** For the next ones who use it. */
    empty() {
      runs.splice(before)
      deployment.traffic.clear()
    },
    end: deployment.close,
  }
}
