/*
 * Asks a person for permission and reports how much of it they gave. One table of request makers
 * supplies the names shown in help, the pattern that finds them in a message and the makers
 * themselves, so a new entry reaches all three. Both ways in hand names to the same function,
 * which puts the requests side by side and words the outcome from the answers.
 */
import { knowledgeRequests } from '../../approvals/knowledgeRequests.ts'
import { otherRequests } from '../../approvals/otherRequests.ts'
import type { ChatAgent } from './chatAgent.ts'

/**
 * A name that stands in both tables gets its maker from the knowledge requests, because they are
 * spread last.
 */
const REQUESTS = { ...otherRequests, ...knowledgeRequests }
const NAMES = Object.keys(REQUESTS)

/** The names of everything that an agent can ask for. */
export const requestNames = NAMES.join(', ')
const anyName = `(?:${NAMES.join('|')})`
export const requestWord = new RegExp(`\\bapprove (${anyName}(?:, ${anyName})*)\\b`, 'i')

async function tellOutcome(agent: ChatAgent, answers: readonly boolean[]) {
  const allowed = answers.filter(Boolean).length
  const count = answers.length === 1 ? 'it' : `${allowed} of ${answers.length}`
  await agent.say(
    allowed > 0
      ? `You allowed ${count}, and that is done.`
      : 'You allowed nothing, so everything is as it was.',
  )
}

/**
 * Requests follow the order of the table, not of the message, and a name given twice asks once.
 * They are all open together, and the outcome waits for the last answer.
 */
async function askFor(agent: ChatAgent, names: readonly string[]) {
  const requests = Object.entries(REQUESTS)
    .filter(([name]) => names.includes(name))
    .map(([, make]) => make(agent.world, agent.user))
  await tellOutcome(agent, await Promise.all(requests.map((each) => agent.request(each))))
}

/** Asks for what the message names. */
export async function askForNamed(agent: ChatAgent) {
  const [, names = ''] = requestWord.exec(agent.task) ?? []
  await agent.think(`This needs somebody's permission: ${names}.`)
  await askFor(agent, names.toLowerCase().split(', '))
}

/** Asks for everything at once, in the order of its names. */
export async function askForAll(agent: ChatAgent) {
  await agent.think('All of this needs permission, and nothing has to wait for anything else.')
  await askFor(agent, NAMES)
}
