import { fillDates } from '../dates.ts'
import { stableId } from '../ids.ts'
import type { Cite, FailureKind, Story, StoryAgent } from './agent.ts'

/** One line of a script: a verb, what stands behind it, and the text below. */
export interface ScriptStep {
  verb: string
  words: string
  text: string
}

/** What the verbs of a script make an agent do. `cites` holds what its quotes gave, by their number. */
export type ScriptVerbs<Agent> = Record<
  string,
  (agent: Agent, step: ScriptStep, cites: string[]) => Promise<unknown> | void
>

/** A story as people write it down: `@think`, `@read Launch plan.md`, `@say`, each with its text below. */
export function parseScript(source: string): ScriptStep[] {
  const [, ...parts] = `\n${source}`.split(/\n@/)
  return parts.map((part) => {
    const [line = '', ...text] = part.split('\n')
    const [verb = ''] = line.split(' ', 1)
    return { verb, words: line.slice(verb.length).trim(), text: text.join('\n').trim() }
  })
}

/**
 * In a text [^2] stands for the second quote, and {{id path}} for the id of a file of the team. Quotes side
 * by side are one citation.
 */
const filled = (text: string, cites: readonly string[]) =>
  text
    .replace(/\[\^(\d)\]/g, (mark, number: string) => cites[Number(number) - 1] ?? mark)
    .replace(/(?<=\[cite:[\w,]+)\] ?\[cite:/g, ',')
    .replace(/\{\{id (.+?)\}\}/g, (_mark, path: string) => stableId(`node ${path}`))

/** The lines of a change that go (-) or come (+). */
const linesOf = (change: string, mark: string) =>
  change
    .split('\n')
    .filter((line) => line.startsWith(`${mark} `))
    .map((line) => line.slice(2))
    .join('\n')

export const commonVerbs: ScriptVerbs<StoryAgent> = {
  think: (agent, { text }) => agent.think(text),
  say: (agent, { text }, cites) => agent.say(filled(text, cites)),
  search: (agent, { words }) => agent.search(words),
  'web-search': (agent, { words }) => agent.search(words, 'web_search'),
  read: (agent, { words }) => agent.read(words),
  async quote(agent, { text, words }, cites) {
    const cite: Cite = await agent.read(words)
    cites.push(cite(text))
  },
  edit: (agent, { text, words }) => agent.edit(words, linesOf(text, '-'), linesOf(text, '+')),
  folder: (agent, { words }) => agent.createFolder(words),
  save: (agent, { text, words }) => agent.save(words, `${text}\n`),
  pause: (agent, { words }) => agent.pause(Number(words) * 1000),
  fail: (agent, { text, words }) => agent.fail(words as FailureKind, text),
}

export const playScript =
  <Agent extends StoryAgent>(
    steps: readonly ScriptStep[],
    verbs: ScriptVerbs<Agent>,
  ): Story<Agent> =>
  async (agent) => {
    const cites: string[] = []
    for (const { text, verb, words } of steps) {
      const perform = verbs[verb]
      if (!perform) throw new Error(`No script knows the verb @${verb}`)
      const now = agent.now()
      const step = { verb, words: fillDates(words, now), text: fillDates(text, now) }
      await perform(agent, step, cites)
    }
  }
