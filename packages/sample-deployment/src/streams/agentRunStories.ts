/*
 * Writes the scripts that background agents follow, as lists of timed steps. Nothing is played
 * here: `storyOf` picks a script by the words of the task, puts the latest steering in front and
 * sets the pace, and the caller carries the steps out. The small helpers each make one kind of
 * step, or a pair of them for a search. A finished answer can be cut into pieces of up to six
 * words, so that 14 words come as 6, 6 and 2, and an empty answer gives none.
 */
import { createHash } from 'node:crypto'
import { SECOND } from '../clock.ts'
import type { RunEventData } from '../data/runs.ts'

/**
 * One member for each kind of run event, which ties `kind` to the data of that same kind. A plain
 * pair of unions would let a step mix the two.
 */
type Deed = {
  [Kind in keyof RunEventData]: { kind: Kind; data: RunEventData[Kind] }
}[keyof RunEventData]

/** What an agent does next, and how long it takes. `ask` waits for a person, who decides what follows. */
export type Step =
  | ({ ms: number } & Deed)
  | { ms: number; kind: 'ask'; message: string; tool: string; allowed: Step[]; denied: Step[] }
  | { ms: number; kind: 'write'; path: string; content: string }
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
  // Made from the tool and the subject alone, so the same search has the same id in every attempt,
  // and both of its steps share it.
  const operation_id = createHash('sha256').update(`${tool} ${subject}`).digest('hex')
  const step = (ms: number, state: 'running' | 'succeeded'): Step => ({
    ms,
    kind: 'activity',
    data: { tool, group: null, state, operation_id },
  })
  // The search is shown as running after half a second and as succeeded two seconds later.
  return [step(0.5 * SECOND, 'running'), step(2 * SECOND, 'succeeded')]
}

/**
 * Has neither a state nor an operation id, so it stands for a call that has already run.
 */
const call = (tool: string): Step => ({
  ms: SECOND,
  kind: 'activity',
  data: { tool, group: null },
})

const finish = (answer: string): Step => ({ ms: 2 * SECOND, kind: 'finish', answer })

/**
 * Serves two stories: it is the answer of `compareOffers`, and `askFirst` writes it to a page or,
 * when denied, gives it in the answer.
 */
const COMPARISON = `## What the offers come to

| Light module | Maker in Braga | Maker in Gdańsk |
| --- | ---: | ---: |
| Price, each | 7.80 euro | 6.90 euro |
| Smallest order | 300 | 1,000 |
| Delivery | 3 weeks | 7 weeks |
| Colour rendering | 95 | 90 |

**Stay with the maker in Braga.** We promise a colour rendering of 95, and the cheaper module does not reach it. It would also arrive four weeks after the launch.

Open: neither offer says how long its price holds.`

const QUESTIONS = `People ask three things about the light module:

1. **Does the old one fit?** No, it was glued in. We change it for 20 euro as long as we have some, about 300 today.
2. **Can I change the new one myself?** Yes, in about a minute: two clips hold it.
3. **What does it cost?** 24 euro, and it keeps its colour for 40,000 hours.`

/**
 * The story for a task that none of the word patterns match.
 */
function compareOffers(attempt: Attempt): Step[] {
  return [
    think('Two offers came in this month. I read both before I compare them.', attempt),
    ...search('searchDocuments', 'offers for light modules'),
    call('readDocument'),
    call('readDocument'),
    think('The price differs least. What counts is the light, and when it arrives.', attempt),
    { ms: SECOND, kind: 'file', filename: 'offers.csv', mediaType: 'text/csv', size: 412 },
    finish(COMPARISON),
  ]
}

const collectQuestions = (attempt: Attempt): Step[] => [
  think('Support writes down what people ask on the phone. I count what they ask most.', attempt),
  ...search('searchDocuments', 'questions about the light module'),
  call('readDocument'),
  finish(QUESTIONS),
]

/**
 * Ends with a failure in place of an answer, so no `finish` follows.
 */
const breakOff = (attempt: Attempt): Step[] => [
  think('The list of suppliers is missing, so I look for a copy.', attempt),
  ...search('searchDocuments', 'suppliers'),
  {
    ms: SECOND,
    kind: 'fail',
    code: 'provider_error',
    message: 'The model provider ended the answer before it was complete.',
  },
]

/**
 * The steps after the question lie inside it, one list for each answer. Both lists end in a
 * `finish`, so the run gets its answer either way.
 */
const askFirst = (attempt: Attempt): Step[] => [
  think('A comparison is easier to share as a page, but your files are yours.', attempt),
  call('readDocument'),
  {
    ms: SECOND,
    kind: 'ask',
    tool: 'createDocument',
    message: 'Save “Light module offers” in your files',
    allowed: [
      { ms: SECOND, kind: 'write', path: '~/Light module offers.md', content: COMPARISON },
      finish('You find the comparison under [[~/Light module offers.md|Light module offers]].'),
    ],
    denied: [finish(`I left your files as they were, so here it is.\n\n${COMPARISON}`)],
  },
]

/** The words in a task choose how its run goes, so that every way can be tried. */
const stories: [word: RegExp, tell: (attempt: Attempt) => Step[]][] = [
  [/\bfail/i, breakOff],
  [/\b(approv|ask|permission)/i, askFirst],
  [/\bquestion/i, collectQuestions],
]

export function storyOf(task: string, attempt: Attempt): Step[] {
  // The first pattern that matches wins, so the order of the list counts: “Ask why it failed”
  // breaks off, and “Ask a question” asks for approval. Patterns match only at the start of a
  // word, so “task” does not count as “ask”.
  const tell = stories.find(([word]) => word.test(task))?.[1] ?? compareOffers
  const steps = tell(attempt)
  // Only the newest message is taken up; earlier ones are left out of the script.
  const heard = attempt.steering.at(-1)
  // In a slow task the listed steps take five times as long, so the half second before a search
  // becomes 2.5 seconds. The thought about steering keeps its 1.5 seconds.
  const slow = /\bslow/i.test(task) ? 5 : 1
  return [
    ...(heard ? [think(`I take this up: ${heard}`, attempt)] : []),
    ...steps.map((step) => ({ ...step, ms: step.ms * slow })),
  ]
}

/** An answer as it streams, a few words at a time. */
export const piecesOf = (answer: string): string[] => answer.match(/(\S+\s*){1,6}/g) ?? []
