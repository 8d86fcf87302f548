import { chooseStory, type Story, type StoryAgent } from './agent.ts'
import { askBefore, commonScript, commonStories } from './common.ts'
import { commonVerbs, parseScript, playScript } from './script.ts'
import { storyText } from './texts.ts'

/** What a background agent can do besides what every agent can. */
export interface RunAgent extends StoryAgent {
  /** Leaves a file with the run. */
  attach(filename: string, mediaType: string, size: number): void
}

const compareOffers = playScript<RunAgent>(parseScript(storyText('offers')), {
  ...commonVerbs,
  file(agent, { words }) {
    const [filename = '', mediaType = '', size] = words.split(' ')
    agent.attach(filename, mediaType, Number(size))
  },
})
const comparison = storyText('offers').slice(storyText('offers').indexOf('## What'))

/** The words in a task choose how its run goes. */
export const runStoryFor = (task: string): Story<RunAgent> =>
  chooseStory<RunAgent>(
    [
      commonStories.fail,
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
