import { knowledgeRequests } from '../../approvals/knowledgeRequests.ts'
import { otherRequests } from '../../approvals/otherRequests.ts'
import type { ChatAgent } from './chatAgent.ts'

const REQUESTS = { ...otherRequests, ...knowledgeRequests }
const NAMES = Object.keys(REQUESTS)

/** The names of everything that an agent can ask for. */
export const requestNames = NAMES.join(', ')
export const requestWord = new RegExp(`\\bapprove (${NAMES.join('|')})\\b`, 'i')

async function tellOutcome(agent: ChatAgent, answers: readonly boolean[]) {
  const allowed = answers.filter(Boolean).length
  const count = answers.length === 1 ? 'it' : `${allowed} of ${answers.length}`
  await agent.say(
    allowed > 0
      ? `You allowed ${count}, and that is done.`
      : 'You allowed nothing, so everything is as it was.',
  )
}

/** Asks for the one thing that the message names. */
export async function askForOne(agent: ChatAgent) {
  const [, name = ''] = requestWord.exec(agent.task) ?? []
  const make = Object.entries(REQUESTS).find(([each]) => each === name.toLowerCase())?.[1]
  if (!make) return
  await agent.think(`This needs somebody's permission: ${name}.`)
  await tellOutcome(agent, [await agent.request(make(agent.world, agent.user))])
}

/** Asks for everything at once, in the order of its names. */
export async function askForAll(agent: ChatAgent) {
  await agent.think('All of this needs permission, and nothing has to wait for anything else.')
  const requests = Object.values(REQUESTS).map((make) => make(agent.world, agent.user))
  await tellOutcome(agent, await Promise.all(requests.map((each) => agent.request(each))))
}
