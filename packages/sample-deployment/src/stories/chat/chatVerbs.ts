import type { Activity } from '../agent.ts'
import { sha256 } from '../../sha256.ts'
import { commonVerbs, parseScript, playScript, type ScriptVerbs } from '../script.ts'
import { storyText } from '../texts.ts'
import type { ChatAgent } from './chatAgent.ts'
import { moveFile, trashFile } from './files.ts'
import { notify } from './notify.ts'

/** What scripts can say besides the common verbs when they are played in a conversation. */
export const chatVerbs: ScriptVerbs<ChatAgent> = {
  ...commonVerbs,
  /** Tool calls, one a line, with the members of their activities. */
  async run(agent, { text, words }) {
    for (const line of `${words}\n${text}`.split('\n').filter(Boolean)) {
      await agent.run(JSON.parse(line) as Activity)
    }
  },
  /** A command on the person's computer, and what it prints. */
  command: (agent, { text, words }) => agent.runLocally(words, text),
  /** One agent a line: its name, and its task. */
  delegate: (agent, { text }) =>
    agent.delegate(Object.fromEntries(text.split('\n').map((line) => line.split(/: (.*)/, 2)))),
  /** `Title | address`, and the passage that supports the answer. */
  web({ answer: { citations } }, { text: snippet, words }, cites) {
    const [title = '', url = ''] = words.split(' | ')
    const reference_id = sha256(url).slice(0, 10)
    const index = citations.length + 1
    citations.push({ type: 'web_search_result', index, reference_id, title, url, snippet })
    cites.push(`[cite:${reference_id}]`)
  },
  /** `path -> folder` */
  move(agent, { words }) {
    const [path = '', folder = ''] = words.split(' -> ')
    return moveFile(agent, path, folder)
  },
  trash: (agent, { words }) => trashFile(agent, words),
  /** `Tomás high` or `Jonas in 20 hours` */
  notify: (agent, { text: body, words }) =>
    notify(agent, {
      to: words.split(' ', 1).join(),
      body,
      priority: words.includes(' high') ? 'high' : 'normal',
      inHours: Number(/in (\d+) hours/.exec(words)?.[1] ?? 0),
    }),
  next: ({ answer }, { words }) => void answer.quick_actions.push(words),
}

export const chatScript = (name: string) => playScript(parseScript(storyText(name)), chatVerbs)
