/*
 * Chooses how the chat agent answers a message. Stories stand in an ordered list with the pattern
 * that calls for them; most play a script, others run a function from here or from a neighbouring
 * module. The same list feeds the help answer, so its descriptions are what people read. A message
 * that fits no entry gets the review of the launch, with which some of the special stories end
 * too.
 */
import { SECOND } from '../../clock.ts'
import { MISHAPS } from '../../streams/chatStream/mishaps.ts'
import { chooseStory } from '../agent.ts'
import { askBefore, commonStories } from '../common.ts'
import { storyText } from '../texts.ts'
import { askForAll, askForNamed, requestNames, requestWord } from './approvals.ts'
import { planEvent } from './calendar.ts'
import {
  connectApps,
  draftPdf,
  planWeekly,
  postpone,
  proposeVersion,
  showPictures,
} from './cards.ts'
import type { ChatAgent, ChatStory, ChatStoryEntry } from './chatAgent.ts'
import { chatScript } from './chatVerbs.ts'
import { composeEmails, reviseEmail } from './email.ts'
import { useEveryTool } from './folder.ts'
import { writeWorkflows } from './workflows.ts'

const SUMMARY = '~/Launch summary.md'
/**
 * The answer to any other message, and also the ending of startAgain, correctCitations and
 * runShort, so a change to this script shows in all of them.
 */
const reviewLaunch = chatScript('launch')

/**
 * Saves the page before the answer links to it. The approval story is given the same path and
 * text.
 */
async function writeDocument(agent: ChatAgent) {
  await agent.think('A page of their own is easier to share than an answer in a chat.')
  await agent.read('Launch plan.md')
  await agent.save(SUMMARY, storyText('summary'))
  await agent.say(
    `I wrote it down in [[${SUMMARY}|Launch summary]]. It has one line for each of you, so that it fits on a phone.`,
  )
}

async function askOthers(agent: ChatAgent) {
  await agent.say('Two of us are faster here. I wait for both.')
  // Results are taken by position, in the order of the tasks: swapping the two entries would put
  // the questions where the offers belong.
  const [offers, questions] = await agent.delegate({
    Analyst: 'Compare the two offers for light modules',
    Researcher: 'Collect the questions of customers about the light module',
  })
  await agent.say(`Both are back.\n\n${offers}\n\n**The questions.** ${questions}`)
}

async function handOn(agent: ChatAgent) {
  await agent.say('I hand this on and wait.')
  // Hands on the whole message, including the word that led here, so other words in it can count
  // for the agent that receives it.
  const [result = ''] = await agent.delegate({ Researcher: agent.task })
  await agent.say(`It came back:\n\n${result}`)
}

async function startAgain(agent: ChatAgent) {
  // Stops in the middle of a sentence, so that there is an unfinished answer when the agent starts
  // over.
  await agent.say('The launch is planned for the spring, and the')
  await agent.startOver({ message: 'The model was interrupted. Trying again...' })
  await reviewLaunch(agent)
}

async function correctCitations(agent: ChatAgent) {
  // This function adds no citation to go with the marker. The pause lets the announced repair be
  // seen before the answer begins anew.
  await agent.say('The certificate arrived yesterday [cite:0000000000].')
  agent.tell('response_validation', { phase: 'citation_repair' })
  await agent.pause(SECOND)
  await agent.startOver({ reason: 'guard_correction' })
  await reviewLaunch(agent)
}

async function runShort(agent: ChatAgent) {
  // Comes before the review, so the warning is there while the answer is still being written. The
  // number has to agree with the sentence beside it.
  agent.tell('warning', { message: 'Two steps are left for this answer.', turns_remaining: 2 })
  await reviewLaunch(agent)
}

/** A guide of so many steps, some words at a time. */
const writeGuide =
  (steps: number, wordsAtOnce: number): ChatStory =>
  async (agent) => {
    // Each step is awaited before the next, which keeps the headings in order from 1 to the given
    // number.
    for (let step = 1; step <= steps; step += 1) {
      await agent.say(`## Step ${step}\n\n${storyText('step')}\n`, wordsAtOnce)
    }
  }

/**
 * Without a function of its own, an entry plays the script that bears its name, so renaming
 * "folder" means renaming its text as well. That script is parsed when the list is built, not when
 * the story is told. Place entries with care: "very long" also fits the pattern of "long" and has
 * to stand before it, just as "every approval" stands before the general pattern for approvals.
 */
const entry = (
  word: RegExp,
  name: string,
  does: string,
  tell: ChatStory = chatScript(name),
): ChatStoryEntry => ({ word, name, does, tell })

/** The words in a message choose how the agent answers; the first that fits wins. */
const STORIES: readonly ChatStoryEntry[] = [
  entry(/\bhelp\b/i, 'help', 'lists these words', explain),
  entry(
    /\bdelegate\b/i,
    'delegate',
    'hands your message on; there **approve**, **order**, **every page**, **fail** and **questions** count',
    handOn,
  ),
  commonStories.fail,
  entry(/\bevery approval\b/i, 'every approval', 'asks for all of them at once', askForAll),
  entry(
    requestWord,
    'approve trash',
    `asks for that; or for ${requestNames}; or for several, with commas`,
    askForNamed,
  ),
  entry(
    /\b(approv|permission)/i,
    'ask approval',
    'waits for your decision',
    askBefore(SUMMARY, storyText('summary')),
  ),
  entry(/\btwo agents\b/i, 'two agents', 'has others work and waits', askOthers),
  entry(/\bevery tool\b/i, 'every tool', 'uses all seven in your folder', useEveryTool),
  entry(/\bfolder\b/i, 'folder', 'waits for a command on your computer'),
  entry(/\bactivities\b/i, 'activities', 'does everything once that it can do'),
  entry(/\b(numbers|on track)\b/i, 'numbers', 'answers with numbers, a table and a diagram'),
  entry(/\bfigures\b/i, 'figures', 'draws every figure'),
  entry(/\bdiagrams?\b/i, 'diagram', 'draws diagrams, one of them broken'),
  entry(/\bpictures?\b/i, 'pictures', 'shows pictures, and some to attach', showPictures),
  entry(/\bsources\b/i, 'sources', 'cites documents, the web, and its own list'),
  entry(/\btidy\b/i, 'tidy', 'creates, edits, moves and deletes files'),
  entry(/\bgoogle\b/i, 'google', 'works in Google Sheets, Docs and Drive'),
  entry(/\bnotify\b/i, 'notify', 'sends notes to colleagues'),
  entry(/\bevery monday\b/i, 'every monday', 'plans to come back by itself', planWeekly),
  entry(/\bpostpone\b/i, 'postpone', 'has a schedule come later', postpone),
  entry(/\bworkflows?\b/i, 'workflow', 'writes workflows', writeWorkflows),
  entry(/\bpdf\b/i, 'pdf', 'prepares a PDF', draftPdf),
  entry(/\brevise\b/i, 'revise', 'changes the e-mail that it prepared', reviseEmail),
  entry(/\be-?mails?\b/i, 'e-mail', 'prepares e-mails to review', composeEmails),
  entry(/\bearlier version\b/i, 'earlier version', 'proposes to bring one back', proposeVersion),
  entry(/\bhostile\b/i, 'hostile', 'repeats a text that means harm'),
  entry(/\b(write|edit)\b/i, 'write', 'writes a document of yours', writeDocument),
  entry(/\breset\b/i, 'reset', 'begins its answer anew', startAgain),
  entry(/\bcitations?\b/i, 'citation', 'corrects its sources', correctCitations),
  commonStories.think,
  entry(/\bconnect\b/i, 'connect', 'asks for apps', connectApps),
  entry(/\bwarn/i, 'warn', 'says that it runs short', runShort),
  entry(/\bvery long\b/i, 'very long', 'writes 200 KB in about half a minute', writeGuide(860, 60)),
  entry(/\blong\b/i, 'long', 'writes forty sections', writeGuide(40, 3)),
]

/**
 * Names are set in bold in the first column, and the test of these words finds them by that form.
 */
const wordTable = (who: string, rows: readonly (readonly [name: string, does: string])[]) =>
  [
    `| Word | ${who} |`,
    '| --- | --- |',
    ...rows.map(([name, does]) => `| **${name}** | ${does} |`),
  ].join('\n')

/**
 * The list above already refers to this function, which works because function declarations are
 * hoisted and STORIES is read only when somebody asks for help.
 */
async function explain(agent: ChatAgent) {
  const answers = STORIES.map(({ name, does }) => [name, does] as const)
  // The text stands at the left margin because indentation would become part of the message. Blank
  // lines set the tables apart from the sentences around them, as Markdown needs.
  await agent.say(`Words in your message choose what happens. Anything else asks about the launch.

${wordTable('The agent', answers)}

${wordTable('The connection', Object.entries(MISHAPS))}

Add **slow** to take five times as long.`)
}

/**
 * A calendar agent does not look at the words at all: "help" sent to it becomes the title of an
 * event, if a calendar is connected.
 */
export const chatStoryFor = (prompt: string, isCalendar: boolean): ChatStory =>
  isCalendar ? planEvent : chooseStory(STORIES, prompt, reviewLaunch)
