import { isoTime, MINUTE, SECOND } from '../clock.ts'
import type { Person } from '../data/people.ts'
import { stableId } from '../ids.ts'
import type { World } from '../world.ts'
import draft from './workflows/Sort the mailbox.yaml?raw'

const RUNS = 120
const EVENTS = 2000
const MOST_BYTES = 4 * 1024 ** 2

/** As large as an input may be, with letters of one to four bytes. */
function fullMailbox(): Buffer {
  const letters: string[] = []
  for (let size = 0; size < MOST_BYTES; size += letters.at(-1)?.length ?? 0) {
    const number = letters.length + 1
    letters.push(
      `- no: ${number}\n  from: Joana Conceição\n  text: “Olá ${number}”, świetna lampa 💡\n`,
    )
  }
  const file = Buffer.from(letters.join('')).subarray(0, MOST_BYTES)
  // Whatever the end has cut becomes plain.
  return Buffer.concat([file.subarray(0, -64), Buffer.from('.'.repeat(64))])
}

/**
 * A person whose workflow has run 120 times. The last run still goes on, has 2,000 events, and was given an input of
 * 4 MiB. It is there only when somebody asks for it.
 */
export function fillMailbox({ clock, data }: Pick<World, 'clock' | 'data'>, owner: Person) {
  const { workflowRuns, workflows } = data
  const id = stableId(`workflow mailbox ${owner.id}`)
  if (workflows.of(owner).some((workflow) => workflow.id === id)) return
  const workflow = workflows.add(owner, { id, text: draft })
  workflows.publish(workflow)
  for (let number = 1; number <= RUNS; number += 1) {
    const isLast = number === RUNS
    const run = workflowRuns.start(workflow, {
      id: stableId(`run mailbox ${number} ${owner.id}`),
      source_kind: 'webhook',
      input_text: 'The letters of one day',
      stepMs: null,
    })
    while (run.events.length < (isLast ? EVENTS : 6)) workflowRuns.step(run)
    if (!isLast) workflowRuns.stop(run)
    if (!isLast) workflowRuns.step(run)
    else if (run.input) Object.assign(run.input, { file: fullMailbox(), name: 'input.yaml' })
    const begun = clock.now() - (RUNS - number) * 7 * MINUTE - run.events.length * SECOND
    run.accepted_at = run.started_at = isoTime(begun)
    run.events.forEach((event, index) => (event.created_at = isoTime(begun + index * SECOND)))
  }
}
