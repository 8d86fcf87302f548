import type { Story, StoryAgent, StoryEntry } from './agent.ts'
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

/** What every agent knows how to do, wherever it works. */
export const commonStories = {
  fail: {
    word: /\bfail/i,
    name: 'fail',
    does: 'breaks off with an error',
    tell: commonScript('fail'),
  },
  think: {
    word: /\bthink\b/i,
    name: 'think',
    does: 'reasons for longer',
    tell: commonScript('think'),
  },
} satisfies Record<string, StoryEntry>
