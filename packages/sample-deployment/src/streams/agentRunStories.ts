import { createHash } from 'node:crypto'
import { SECOND } from '../clock.ts'
import type { RunEventData } from '../data/runs.ts'

type Deed = {
  [Kind in keyof RunEventData]: { kind: Kind; data: RunEventData[Kind] }
}[keyof RunEventData]

/** What an agent does next, and how long it takes. `ask` waits for a person. */
export type Step =
  | ({ ms: number } & Deed)
  | { ms: number; kind: 'ask'; message: string; tool: string }
  | { ms: number; kind: 'fail'; code: string; message: string }
  | { ms: number; kind: 'file'; filename: string; mediaType: string; size: number }
  | { ms: number; kind: 'finish'; answer: string }

export interface Attempt {
  number: number
  /** What people told the agent since it started. */
  steering: readonly string[]
}

const think = (text: string, { number }: Attempt): Step => ({
  ms: 1.5 * SECOND,
  kind: 'reasoning_summary',
  data: { text, attempt: number },
})

/** A search shows that it runs, and under the same operation how it ended. */
function search(tool: 'searchDocuments' | 'web_search', subject: string): Step[] {
  const operation_id = createHash('sha256').update(`${tool} ${subject}`).digest('hex')
  const step = (ms: number, state: 'running' | 'succeeded'): Step => ({
    ms,
    kind: 'activity',
    data: { tool, group: null, state, operation_id },
  })
  return [step(0.5 * SECOND, 'running'), step(2 * SECOND, 'succeeded')]
}

const call = (tool: string): Step => ({
  ms: SECOND,
  kind: 'activity',
  data: { tool, group: null },
})

const COMPARISON = `## What the offers come to

| | Halden Glass | Brüder Weiss |
| --- | --- | --- |
| Shade, per piece | €18.40 | €16.90 |
| Smallest order | 200 | 500 |
| Delivery | 3 weeks | 7 weeks |
| Breakage paid by | supplier | us |

**Halden Glass is the safer choice for the spring run.** The lower price of Brüder Weiss is used up by the shades that break on the way, and 500 pieces are more than two seasons of *Aurora* need.

Open: neither offer says what a second colour costs.`

/** The words in a task choose how its run goes, so that every way can be tried. */
const stories: [word: RegExp, tell: (attempt: Attempt) => Step[]][] = [
  [
    /\bfail/i,
    (attempt) => [
      think('The supplier list is missing, so I look for a copy.', attempt),
      ...search('searchDocuments', 'suppliers'),
      {
        ms: SECOND,
        kind: 'fail',
        code: 'provider_error',
        message: 'The model provider ended the answer before it was complete.',
      },
    ],
  ],
  [
    /\b(approv|ask|permission)/i,
    (attempt) => [
      think('The new price belongs into the price list, which only people may change.', attempt),
      call('readDocument'),
      {
        ms: SECOND,
        kind: 'ask',
        tool: 'editDocument',
        message: 'Change the price of the Aurora pendant from €129 to €135',
      },
      {
        ms: 2 * SECOND,
        kind: 'finish',
        answer: 'The price list says what you decided about the **Aurora pendant**.',
      },
    ],
  ],
]

const compareOffers = (attempt: Attempt): Step[] => [
  think('Two offers came in this month. I read both before I compare them.', attempt),
  ...search('searchDocuments', 'offers for shades'),
  call('readDocument'),
  call('readDocument'),
  think('Breakage differs most: one supplier pays for it, the other does not.', attempt),
  { ms: SECOND, kind: 'file', filename: 'offers.csv', mediaType: 'text/csv', size: 412 },
  { ms: 3 * SECOND, kind: 'finish', answer: COMPARISON },
]

export function storyOf(task: string, attempt: Attempt): Step[] {
  const tell = stories.find(([word]) => word.test(task))?.[1] ?? compareOffers
  const steps = tell(attempt)
  const heard = attempt.steering.at(-1)
  const slow = /\bslow/i.test(task) ? 5 : 1
  return [
    ...(heard ? [think(`I take this up: ${heard}`, attempt)] : []),
    ...steps.map((step) => ({ ...step, ms: step.ms * slow })),
  ]
}

/** An answer as it streams, a few words at a time. */
export const piecesOf = (answer: string): string[] => answer.match(/(\S+\s*){1,6}/g) ?? []
