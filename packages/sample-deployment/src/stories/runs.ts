/*
 * Holds the stories of background runs and lets the words of a task choose among them, with the
 * comparison of offers as the one that plays when nothing else fits. Some stories are written in
 * code, others are scripts that playScript performs verb by verb. RunAgent adds what only runs
 * need: leaving files and making calls that take no time.
 */
import { SECOND } from '../clock.ts'
import { chooseStory, type Activity, type Story, type StoryAgent } from './agent.ts'
import { askBefore, commonScript, commonStories } from './common.ts'
import { commonVerbs, parseScript, playScript } from './script.ts'
import { storyText } from './texts.ts'

/** What a background agent can do besides what every agent can. */
export interface RunAgent extends StoryAgent {
  /** Leaves a file with the run. */
  attach(filename: string, mediaType: string, size: number): void
  /** Calls a tool and takes no time for it. */
  hurry(activity: Activity): void
}

const order = 'Order two samples of the plug at Lumen Porto'
/**
 * Nothing is really ordered: the decision only chooses the closing sentence. No document is
 * involved, so path and content stay empty and the summary says what is asked.
 */
async function askOutside(agent: RunAgent) {
  await agent.think('An order costs money, so somebody has to allow it.')
  const isAllowed = await agent.ask({
    tool: 'order_samples',
    path: '',
    content: '',
    summary: order,
  })
  await agent.say(isAllowed ? 'The samples are ordered.' : 'I ordered nothing.')
}

const PAGES_AT_ONCE = 100
/** Fills a log with 2,500 steps in 25 seconds. */
async function readEveryPage(agent: RunAgent) {
  // The page numbers begin at 1 again in each chapter, so 25 rounds of 100 calls make the 2,500
  // steps.
  for (let chapter = 1; chapter <= 25; chapter += 1) {
    for (let page = 1; page <= PAGES_AT_ONCE; page += 1) {
      agent.hurry({ activity: 'file_read', tool: 'readDocumentByPath', message: `Page ${page}` })
    }
    // The calls above are not awaited, so this pause is what spreads the log over time and gives
    // other work a turn between chapters.
    await agent.pause(SECOND)
  }
  await agent.say('I read all of it. Nothing in there speaks against the launch.')
}

const compareOffers = playScript<RunAgent>(parseScript(storyText('offers')), {
  ...commonVerbs,
  // A verb that only this script gets, besides the common ones. Its words are a filename, a media
  // type and a size with single spaces between them, so the filename itself can't hold a space.
  file(agent, { words }) {
    const [filename = '', mediaType = '', size] = words.split(' ')
    agent.attach(filename, mediaType, Number(size))
  },
})
/**
 * Everything from this heading to the end of the script, unparsed, is the document that the
 * approval story proposes. The heading has to stay in the script, because the cut depends on
 * finding it.
 */
const comparison = storyText('offers').slice(storyText('offers').indexOf('## What'))

/** The words in a task choose how its run goes. */
export const runStoryFor = (task: string): Story<RunAgent> =>
  chooseStory<RunAgent>(
    [
      commonStories.fail,
      {
        word: /\bevery page\b/i,
        name: 'every page',
        does: 'takes 2,500 steps',
        tell: readEveryPage,
      },
      {
        word: /\border\b/i,
        name: 'order',
        does: 'wants to order something',
        tell: askOutside,
      },
      {
        word: /\b(approv|ask|permission)/i,
        name: 'ask approval',
        does: 'waits for your decision',
        tell: askBefore('~/Light module offers.md', comparison),
      },
      {
        word: /\bdesk lamps\b/i,
        name: 'desk lamps',
        does: 'compares other lamps',
        tell: commonScript('lamps'),
      },
      {
        word: /\bquestion/i,
        name: 'questions',
        does: 'collects questions',
        tell: commonScript('questions'),
      },
    ],
    task,
    compareOffers,
  )
