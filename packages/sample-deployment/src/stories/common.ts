import type { FailureKind, Story, StoryAgent, StoryEntry } from './agent.ts'
import { commonVerbs, parseScript, playScript } from './script.ts'
import { storyText } from './texts.ts'

export const commonScript = (name: string): Story =>
  playScript<StoryAgent>(parseScript(storyText(name)), commonVerbs)

/** Asks before it writes a document, and keeps to the answer. */
export const askBefore =
  (path: string, content: string): Story =>
  async (agent) => {
    await agent.think('This changes a document that others rely on, so somebody has to allow it.')
    await agent.read('Reseller prices.md')
    if (await agent.ask({ tool: 'createDocument', path, content })) {
      await agent.save(path, content)
      const name = path.slice(path.lastIndexOf('/') + 1).replace(/\.md$/, '')
      await agent.say(`Done. You find it under [[${path}|${name}]].`)
    } else {
      await agent.say('I left everything as it was. Tell me what you would rather have changed.')
    }
  }

const FAILURES = storyText('failures')
  .split('\n')
  .filter(Boolean)
  .map((line) => line.split(': '))

/** Breaks off in the middle of a sentence; another word in the task names the reason. */
const breakOff: Story = async (agent) => {
  await commonScript('fail')(agent)
  const [, kind = 'internal_error', ...message] =
    FAILURES.find(([word = '']) => agent.task.toLowerCase().includes(word)) ?? []
  await agent.fail(kind as FailureKind, message.join(': ') || TRACEBACK)
}
const TRACEBACK =
  'Traceback (most recent call last):\n  File "agent/run.py", line 214, in answer\nKeyError: \'rows\''

/** What every agent knows how to do, wherever it works. */
export const commonStories = {
  fail: {
    word: /\bfail/i,
    name: 'fail',
    does: `breaks off; add ${FAILURES.map(([word]) => word).join(', ')} for another reason`,
    tell: breakOff,
  },
  think: {
    word: /\bthink\b/i,
    name: 'think',
    does: 'reasons for longer',
    tell: commonScript('think'),
  },
} satisfies Record<string, StoryEntry>
