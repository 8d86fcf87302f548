/*
 * Says what an agent produces at a step of a workflow run: an output, and for some steps also the
 * items of its log, outcomes or a result. The steps are looked up by their label in a fixed table,
 * whose longer texts come from the scripts. Any other step gets a short sentence made from the
 * latest attempt.
 */
import type { WorkflowRun } from '../data/workflowRuns/run.ts'
import type { StepWork } from '../data/workflowRuns/store.ts'
import type { WorkflowNode } from '../data/workflowGraph.ts'
import { storyText } from './texts.ts'

const say = (text: string) => ({ kind: 'assistant_text' as const, text })
/**
 * The group is what the call was about: a document's name here, the words looked for in a search.
 */
const read = (group: string) => ({ kind: 'tool' as const, tool: 'readDocumentByPath', group })
const search = (group: string) => ({ kind: 'tool' as const, tool: 'searchDocuments', group })
/**
 * Takes the folder and the name apart, and joins them for the path: operations/Prices and Reseller
 * prices.md give operations/Prices/Reseller prices.md.
 */
const edited = (path: string, filename: string) => ({
  type: 'file_change' as const,
  action: 'edited' as const,
  path: `${path}/${filename}`,
  filename,
  tool: 'editDocument',
})

/** What the team's workflows write, by the names of their steps. */
const WORK: Readonly<Record<string, StepWork>> = {
  'Collect what is open': {
    output: storyText('openPoints'),
    items: [read('Open points.md'), search('what was closed'), say('Three points are open.')],
  },
  'Write the report': {
    output: storyText('launchReport'),
    items: [say('I put the date first, since everybody asks for it.'), read('Launch plan.md')],
  },
  'Send it to the team': {
    output: storyText('reportSent'),
    outcomes: [{ type: 'notification_sent', notification_id: 'launch-report' }],
  },
  'Check the claim': {
    output:
      'The order is seven weeks old, so the warranty holds.\n\n```json\n{"claim":"covered"}\n```',
    items: [read('Warranty terms.md'), search('order 48113')],
    result: 'covered',
  },
  'Draft the answer': { output: storyText('warrantyAnswer'), items: [read('Brand voice.md')] },
  'Write the list': {
    output: storyText('prices'),
    items: [say('I read the prices and hold them against last year.'), read('Reseller prices.md')],
    outcomes: [edited('operations/Prices', 'Reseller prices.md')],
  },
  'Tell the resellers': { output: 'The list went to 20 resellers. Three have opened it already.' },
  'Count the stock': {
    output: storyText('stock'),
    items: [say('I count what is left of each part.'), read('Stock.csv')],
  },
}

/** What an agent makes of a step. Steps that the team has not named are done in a sentence. */
export function workAt({ attempts }: WorkflowRun, node: WorkflowNode): StepWork {
  // The label has to match a key exactly, so renaming a step in a workflow makes it fall through
  // to the sentence below.
  const known = WORK[node.label ?? '']
  if (known) return known
  // A run without attempts counts as the first try, with an empty message.
  const { attempt_number = 1, input_message = '' } = attempts.at(-1) ?? {}
  const [firstLine = ''] = input_message.split('\n')
  // A step labelled "Tidy up" on its second attempt, with a message of several lines, gives "Tidy
  // up: done, try 2." and quotes only the first of those lines.
  return { output: `${node.label ?? node.id}: done, try ${attempt_number}.\n\n> ${firstLine}` }
}
