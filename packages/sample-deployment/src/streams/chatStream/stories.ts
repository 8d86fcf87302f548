import { SECOND } from '../../clock.ts'
import { TurnFailed, type Agent } from './agent.ts'
import { MISHAPS } from './mishaps.ts'
import type { Turn } from './turns.ts'

type Story = (agent: Agent) => Promise<void>

const LAUNCH_ANSWER = (plan: string, points: string, prices: string) => `## Where the launch stands

**The date holds if the EU plug passes its safety test.** Everything else is on its way.${plan}

| What is open | Who | What it needs |
| --- | --- | --- |
| Safety certificate | Ines | The test result, expected next week${points} |
| Reseller prices | Tomás | One sentence about partners who order less${prices} |
| Packaging photos | Maria | A free morning with daylight |

### What I would do first

1. Ask Ines today whether the laboratory has confirmed its date.
2. Send the price list without the open sentence if Tomás has no answer by then.
3. Keep the plug of the first lamp ready: it is certified and fits the new cable.

If the plug fails again, Sweden and Germany can still start on time, Portugal and Spain three weeks later.`

/** Reads what there is about the launch and sums it up. */
async function reviewLaunch(agent: Agent) {
  await agent.think(
    'The question is about the launch, so I look for the plan and what is still open.',
  )
  await agent.say('I look through the launch documents first.\n\n')
  await agent.search('launch plan and open points')
  const plan = await agent.read('Launch plan.md')
  const points = await agent.read('Open points.md')
  const prices = await agent.read('Reseller prices.md')
  await agent.think('Three points are open, and only the certificate can move the date.')
  await agent.say(
    LAUNCH_ANSWER(
      plan('The date holds only if the EU plug passes its safety test'),
      points('Safety certificate for the EU plug'),
      prices('whether a partner keeps the better price'),
    ),
  )
}

async function thinkLong(agent: Agent) {
  await agent.think(
    'There are two ways to read this. Either the lamp should reach more shops, or the same shops should sell more of it. The plan names four countries, which speaks for the first.',
  )
  await agent.think(
    'More shops need more samples. Twenty are left, so at most twenty new resellers can be asked before the next delivery.',
  )
  await agent.think('That settles it: ask twenty shops, and choose them by how they repair things.')
  await agent.say(
    'Ask **twenty shops**, no more: that is how many samples are left. Begin with those that repair what they sell, because the lamp is made to be opened.\n\nI can draft the letter if you name the first five.',
  )
}

const SUMMARY = `# Launch summary

The date holds if the EU plug passes its safety test.

- **Ines** has the certificate
- **Tomás** settles the reseller prices
- **Maria** takes the photos of the packaging
`

async function writeDocument(agent: Agent) {
  await agent.think('A page of their own is easier to share than an answer in a chat.')
  await agent.read('Launch plan.md')
  await agent.save('Launch summary.md', SUMMARY)
  await agent.say(
    'I wrote it down in [[~/Launch summary.md|Launch summary]]. It has one line for each of you, so that it fits on a phone.',
  )
}

async function askFirst(agent: Agent) {
  await agent.think('This changes a document that others rely on, so somebody has to allow it.')
  await agent.read('Reseller prices.md')
  if (await agent.ask('createDocument', '~/Launch summary.md', SUMMARY)) {
    await agent.save('Launch summary.md', SUMMARY)
    await agent.say('Done. You find it under [[~/Launch summary.md|Launch summary]].')
  } else {
    await agent.say('I left everything as it was. Tell me what you would rather have changed.')
  }
}

async function askOthers(agent: Agent) {
  await agent.say('Two of us are faster here. I wait for both.\n\n')
  const [offers, questions] = await agent.delegate({
    Analyst: 'Compare the two offers for light modules',
    Researcher: 'Collect the questions of customers about the light module',
  })
  await agent.say(`Both are back.\n\n**The offers.** ${offers}\n\n**The questions.** ${questions}`)
}

async function lookIntoFolder(agent: Agent) {
  await agent.think('The photos of the packaging are on the computer, so I count them there.')
  await agent.runLocally('ls Photos | wc -l')
  await agent.say(
    'There are **twelve photos** in the folder. Three show the box from above, which is what the resellers asked for.',
  )
}

async function startAgain(agent: Agent) {
  await agent.say('The launch is planned for the spring, and the')
  await agent.startOver({ message: 'The model was interrupted. Trying again...', attempt: 2 })
  await reviewLaunch(agent)
}

async function correctCitations(agent: Agent) {
  await agent.say('The certificate arrived yesterday [cite:0000000000].')
  agent.tell('response_validation', { phase: 'citation_repair' })
  await agent.pause(SECOND)
  await agent.startOver({ reason: 'guard_correction', attempt: 2 })
  await reviewLaunch(agent)
}

async function fail(agent: Agent) {
  await agent.think('I need the numbers of last year.')
  await agent.search('sales of last year')
  const message =
    'Traceback (most recent call last):\n  File "agent/run.py", line 214, in answer\nKeyError: \'rows\''
  agent.tell('error', { message })
  await agent.pause(SECOND)
  throw new TurnFailed(message)
}

async function runShort(agent: Agent) {
  agent.tell('warning', { message: 'Two steps are left for this answer.', turns_remaining: 2 })
  await reviewLaunch(agent)
}

async function connectApp(agent: Agent) {
  await agent.think('Free mornings stand in the calendar, which I cannot see yet.')
  await agent.act({
    activity: 'connector_connection_request',
    message: 'Requested Google Calendar connection',
    request_id: `${agent.turn.id}:google`,
    connector_key: 'google',
    label: 'Google Calendar',
    connect_kind: 'oauth',
    reason: 'To find a free morning for the photos',
    status_at_request: 'not_connected',
    settings_section: 'apps',
  })
  await agent.say('Connect your calendar and I look for a free morning.')
}

async function planEvent(agent: Agent) {
  const title = agent.turn.prompt.slice(0, 80)
  if (await agent.book(title))
    await agent.say(`**${title}** stands in your calendar for tomorrow at noon.`)
  else
    await agent.say('No calendar is connected yet. Connect one in the settings and tell me again.')
}

async function writeLong(agent: Agent) {
  const parts = Array.from(
    { length: 40 },
    (_, index) =>
      `## Step ${index + 1}\n\nOpen the lamp, take out the light module and hold it against the daylight. A module that flickers has a loose clip; press both until they click. Write down what you changed, so that the next one who opens the lamp knows it.\n\n`,
  )
  for (const part of parts) await agent.say(part)
}

/** The words in a message choose how the agent answers; the first that fits wins. */
const STORIES: readonly [word: RegExp, name: string, does: string, tell: Story][] = [
  [/\bhelp\b/i, 'help', 'lists these words', explain],
  [/\bfail/i, 'fail', 'breaks off with an error', fail],
  [/\b(approv|permission)/i, 'ask approval', 'waits for your decision', askFirst],
  [/\btwo agents\b/i, 'two agents', 'has others work and waits', askOthers],
  [/\bfolder\b/i, 'folder', 'waits for a command on your computer', lookIntoFolder],
  [/\b(write|edit)\b/i, 'write', 'writes a document of yours', writeDocument],
  [/\breset\b/i, 'reset', 'begins its answer anew', startAgain],
  [/\bcitations?\b/i, 'citation', 'corrects its sources', correctCitations],
  [/\bthink\b/i, 'think', 'reasons for longer', thinkLong],
  [/\bconnect\b/i, 'connect', 'asks for an app', connectApp],
  [/\bwarn/i, 'warn', 'says that it runs short', runShort],
  [/\blong\b/i, 'long', 'writes forty sections', writeLong],
]

const wordTable = (who: string, rows: readonly (readonly [name: string, does: string])[]) =>
  [
    `| Word | ${who} |`,
    '| --- | --- |',
    ...rows.map((row) => `| **${row[0]}** | ${row[1]} |`),
  ].join('\n')

async function explain(agent: Agent) {
  const answers = STORIES.map(([, name, does]) => [name, does] as const)
  await agent.say(`Words in your message choose what happens. Anything else asks about the launch.

${wordTable('The agent', answers)}

${wordTable('The connection', Object.entries(MISHAPS))}

Add **slow** to take five times as long.`)
}

export const storyFor = ({ conversation, prompt }: Turn): Story =>
  conversation.calendar_context
    ? planEvent
    : (STORIES.find(([word]) => word.test(prompt))?.[3] ?? reviewLaunch)

export const patienceFor = (prompt: string): number => (/\bslow/i.test(prompt) ? 5 : 1)

/** What the agent makes of a message that came while it answered. */
export async function takeUp(agent: Agent, wish: string): Promise<void> {
  agent.hear(wish)
  await agent.say(`\n\nYou also said: *${wish}*. I keep to that from here on.`)
}
