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

/** [2] in a text stands for the second quote. */
const withCites = (text: string, cites: readonly string[]) =>
  text.replace(/\[(\d)\]/g, (mark, number: string) => cites[Number(number) - 1] ?? mark)

export const commonVerbs: ScriptVerbs<StoryAgent> = {
  think: (agent, { text }) => agent.think(text),
  say: (agent, { text }, cites) => agent.say(`${withCites(text, cites)}\n\n`),
  search: (agent, { words }) => agent.search(words),
  read: (agent, { words }) => agent.read(words),
  async quote(agent, { text, words }, cites) {
    const cite: Cite = await agent.read(words)
    cites.push(cite(text))
  },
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
    for (const step of steps) {
      const perform = verbs[step.verb]
      if (!perform) throw new Error(`No script knows the verb @${step.verb}`)
      await perform(agent, step, cites)
    }
  }
