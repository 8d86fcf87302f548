/*
 * Scripts what the chat agent does in answer to a message. For each turn, storyFor picks one async
 * function: the calendar story if the conversation has calendar context, otherwise the first entry
 * of the word table that fits the prompt, with the launch script as the fallback. The story then
 * drives the agent it is given and awaits the steps that take time, so that thoughts, tool calls
 * and text come in order. Stories keep no state between turns. The help story reads the same table
 * that chooses stories, so a new entry shows up in the help as well.
 */
import { SECOND } from '../../clock.ts'
import { chooseStory, type Story, type StoryEntry } from '../../stories/agent.ts'
import { askBefore, commonScript, commonStories } from '../../stories/common.ts'
import { storyText } from '../../stories/texts.ts'
import type { ChatAgent } from './chatAgent.ts'
import type { Turn } from './chatTurns.ts'
import { MISHAPS } from './mishaps.ts'

const SUMMARY = '~/Launch summary.md'
const summary = storyText('summary')
/**
 * Serves as the fallback and also as the second half of the stories that first stumble or warn.
 */
const reviewLaunch = commonScript('launch')

/**
 * The link in the answer is built from the same constant as the saved path, so the two cannot
 * drift apart.
 */
async function writeDocument(agent: ChatAgent) {
  await agent.think('A page of their own is easier to share than an answer in a chat.')
  await agent.read('Launch plan.md')
  await agent.save(SUMMARY, summary)
  await agent.say(
    `I wrote it down in [[${SUMMARY}|Launch summary]]. It has one line for each of you, so that it fits on a phone.`,
  )
}

async function askOthers(agent: ChatAgent) {
  await agent.say('Two of us are faster here. I wait for both.\n\n')
  // The results are taken by position, offers first, so the order of the tasks has to match the
  // names on the left.
  const [offers, questions] = await agent.delegate({
    Analyst: 'Compare the two offers for light modules',
    Researcher: 'Collect the questions of customers about the light module',
  })
  await agent.say(`Both are back.\n\n**The offers.** ${offers}\n\n**The questions.** ${questions}`)
}

async function lookIntoFolder(agent: ChatAgent) {
  await agent.think('The photos of the packaging are on the computer, so I count them there.')
  // The output of the command is not used; the twelve in the answer is fixed text.
  await agent.runLocally('ls Photos | wc -l')
  await agent.say(
    'There are **twelve photos** in the folder. Three show the box from above, which is what the resellers asked for.',
  )
}

async function startAgain(agent: ChatAgent) {
  // The sentence breaks off in the middle, so that half an answer stands there when the agent
  // starts over.
  await agent.say('The launch is planned for the spring, and the')
  await agent.startOver({ message: 'The model was interrupted. Trying again...' })
  await reviewLaunch(agent)
}

async function correctCitations(agent: ChatAgent) {
  await agent.say('The certificate arrived yesterday [cite:0000000000].')
  // Telling is not awaited, so the pause is what leaves a second between the news of the repair
  // and the new start.
  agent.tell('response_validation', { phase: 'citation_repair' })
  await agent.pause(SECOND)
  await agent.startOver({ reason: 'guard_correction' })
  await reviewLaunch(agent)
}

async function runShort(agent: ChatAgent) {
  // The number stands here twice, in words and as turns_remaining, and both have to change
  // together. The launch script still runs in full.
  agent.tell('warning', { message: 'Two steps are left for this answer.', turns_remaining: 2 })
  await reviewLaunch(agent)
}

async function connectApp(agent: ChatAgent) {
  await agent.think('Free mornings stand in the calendar, which I cannot see yet.')
  // The request id joins the turn's id and the connector: turn t1 asks as t1:google, so requests
  // of different turns stay apart.
  await agent.call({
    activity: 'connector_connection_request',
    message: 'Requested Google Calendar connection',
    request_id: `${agent.turnId}:google`,
    connector_key: 'google',
    label: 'Google Calendar',
    connect_kind: 'oauth',
    reason: 'To find a free morning for the photos',
    status_at_request: 'not_connected',
    settings_section: 'apps',
  })
  await agent.say('Connect your calendar and I look for a free morning.')
}

async function planEvent(agent: ChatAgent) {
  // The title is cut to 80 characters: a message of 100 loses its last 20, a shorter one is kept
  // whole.
  const title = agent.task.slice(0, 80)
  if (await agent.book(title))
    await agent.say(`**${title}** stands in your calendar for tomorrow at noon.`)
  else
    await agent.say('No calendar is connected yet. Connect one in the settings and tell me again.')
}

async function writeLong(agent: ChatAgent) {
  for (let step = 1; step <= 40; step += 1) {
    await agent.say(`## Step ${step}\n\n${storyText('step')}\n`)
  }
}

/** The words in a message choose how the agent answers; the first that fits wins. */
const STORIES: readonly StoryEntry<ChatAgent>[] = [
  { word: /\bhelp\b/i, name: 'help', does: 'lists these words', tell: explain },
  commonStories.fail,
  {
    word: /\b(approv|permission)/i,
    name: 'ask approval',
    does: 'waits for your decision',
    tell: askBefore(SUMMARY, summary),
  },
  {
    word: /\btwo agents\b/i,
    name: 'two agents',
    does: 'has others work and waits',
    tell: askOthers,
  },
  {
    word: /\bfolder\b/i,
    name: 'folder',
    does: 'waits for a command on your computer',
    tell: lookIntoFolder,
  },
  {
    word: /\b(write|edit)\b/i,
    name: 'write',
    does: 'writes a document of yours',
    tell: writeDocument,
  },
  { word: /\breset\b/i, name: 'reset', does: 'begins its answer anew', tell: startAgain },
  {
    word: /\bcitations?\b/i,
    name: 'citation',
    does: 'corrects its sources',
    tell: correctCitations,
  },
  commonStories.think,
  { word: /\bconnect\b/i, name: 'connect', does: 'asks for an app', tell: connectApp },
  { word: /\bwarn/i, name: 'warn', does: 'says that it runs short', tell: runShort },
  { word: /\blong\b/i, name: 'long', does: 'writes forty sections', tell: writeLong },
]

/**
 * The lines are joined by single line breaks because an empty line would end a Markdown table. Two
 * rows give four lines: the head, the rule and the rows.
 */
const wordTable = (who: string, rows: readonly (readonly [name: string, does: string])[]) =>
  [
    `| Word | ${who} |`,
    '| --- | --- |',
    ...rows.map((row) => `| **${row[0]}** | ${row[1]} |`),
  ].join('\n')

/**
 * The table names this function and this function reads the table. That works because a function
 * declaration is hoisted, while the table is read later, when the story runs.
 */
async function explain(agent: ChatAgent) {
  const answers = STORIES.map(({ name, does }) => [name, does] as const)
  await agent.say(`Words in your message choose what happens. Anything else asks about the launch.

${wordTable('The agent', answers)}

${wordTable('The connection', Object.entries(MISHAPS))}

Add **slow** to take five times as long.`)
}

/**
 * Calendar context is checked first, so words choose nothing there: "help" becomes the title of an
 * event. Elsewhere the order of the table decides: a message with both "two agents" and "write"
 * gets the story of the two agents, which stands earlier.
 */
export const storyFor = ({ conversation, prompt }: Turn): Story<ChatAgent> =>
  conversation.calendar_context ? planEvent : chooseStory(STORIES, prompt, reviewLaunch)
