/// <reference types="vite/types/importMeta.d.ts" />
import { HOUR, isoTime, MINUTE } from '../clock.ts'
import type { ChatMessage, Conversation } from '../data/chats.ts'
import { attachmentOf } from '../data/uploads.ts'
import type { Person } from '../data/people.ts'
import { fillDates } from '../dates.ts'
import { stableId } from '../ids.ts'
import type { PastClock } from '../pastClock.ts'
import type { ChatAgent } from '../stories/chat/chatAgent.ts'
import { chatVerbs } from '../stories/chat/chatVerbs.ts'
import { parseScript, playScript, type ScriptStep, type ScriptVerbs } from '../stories/script.ts'
import { storyText } from '../stories/texts.ts'
import type { World } from '../world.ts'
import { durationOf, headerOf } from './header.ts'
import { memberOf, type Team } from './people.ts'

/** Each file is a conversation as it went: who asked what, and what the agent did about it. */
const files = import.meta.glob<string>('./conversations/*.txt', {
  query: '?raw',
  import: 'default',
  eager: true,
})

/**
 * From a project's name to its instructions, or null for none. A script names its project in the
 * header, and the id is made from that name, so both spellings have to agree.
 */
const projects: Record<string, string | null> = {
  'Brand refresh':
    'Write as "How we write" says. Names and colours are decided by Maria; offer two variants at most.',
  Hiring: null,
  'Warehouse move': 'Dates follow the plan of the move. Ask before you change one.',
}

export async function seedChats(world: World, clock: PastClock, team: Team) {
  const { chats } = world.data
  const now = clock.now()
  const created_at = isoTime(now - 400 * HOUR)
  for (const [name, instructions] of Object.entries(projects)) {
    const id = stableId(`project ${name}`)
    const times = { created_at, updated_at: created_at }
    chats.projects.push({ id, user_id: team.maria.id, name, instructions, ...times })
  }
  // Story texts go in before the dates are filled, so that the dates inside them are filled as
  // well. Each script then gets its start from "ago", and the oldest comes first.
  const scripts = Object.values(files)
    // What an agent answers today it may have answered before.
    .map((file) => file.replace(/^@play (.+)$/gm, (_line, name: string) => storyText(name)))
    .map((file) => fillDates(file, now))
    .map(headerOf)
    .map((each) => ({ ...each, from: now - durationOf(each.header['ago'] ?? '') }))
    .sort((one, other) => one.from - other.from)
  for (const { from, header, text } of scripts) {
    const { project, title = '', who } = header
    const user = memberOf(team, who)
    const conversation = chats.start({ title }, user)
    // Replaces the id that `start` gave with one made from the title, so two scripts need
    // different titles.
    conversation.id = stableId(`conversation ${title}`)
    conversation.project_id = project ? stableId(`project ${project}`) : null
    conversation.created_at = isoTime(from)
    // One at a time: the clock holds a single past, and a second conversation would replace it
    // while the first still runs.
    await relive({ world, clock, conversation, user, from }, parseScript(text))
  }
  chats.conversations.reverse()
}

interface Memory {
  world: World
  clock: PastClock
  conversation: Conversation
  user: Person
  /** When the first question was asked. */
  from: number
  /** Where the questions came from, if nobody typed them. */
  origin?: Pick<ChatMessage, 'origin' | 'origin_ref'>
}

/** Lets a conversation happen again, one question after the other. */
export async function relive(memory: Memory, steps: readonly ScriptStep[]) {
  // `origin` is spread into every question, so it marks all of them or none.
  const { clock, conversation, origin, user, world } = memory
  const { data, turns } = world
  const verbs: ScriptVerbs<ChatAgent> = {
    ...chatVerbs,
    /** The person presses Stop. */
    async stop(agent) {
      turns.stop(agent.turnId)
      await agent.pause(0)
    },
    // Nothing to play: attachments are gathered beforehand and go out with the question.
    attach: () => {},
  }
  // A copy that moves forward with each question; the memory itself keeps its start.
  let from = memory.from
  for (const [index, asked] of steps.entries()) {
    // Whatever stands before the first question is passed over.
    if (asked.verb !== 'ask') continue
    const rest = steps.slice(index + 1)
    // The answer reaches to the next question. For ask, think, ask, the first answer is the one
    // step between them; -1 means that no question follows, so the rest belongs to this one.
    const end = rest.findIndex(({ verb }) => verb === 'ask')
    const answer = end < 0 ? rest : rest.slice(0, end)
    const attachments = answer
      .filter(({ verb }) => verb === 'attach')
      .map(({ words }) => {
        // The last number is the size: "Plan 2.pdf 2048" gives the name "Plan 2.pdf" and 2048.
        const [, name = '', size] = /^(.+) (\d+)$/.exec(words) ?? []
        return attachmentOf(name, '', Number(size))
      })
    // The words after "ask" say how long the person waited before asking.
    from += durationOf(asked.words)
    // Comes back when no timer of the past is left, so the turn should be over by then; the check
    // below stops the seeding if it is not.
    await clock.relive(from, () => {
      const said = { role: 'user' as const, content: asked.text, attachments, ...origin }
      const message = data.chats.say(conversation, said)
      turns.begin(conversation, user, message, playScript(answer, verbs))
    })
    if (conversation.active_turn) throw new Error(`"${conversation.title}" has not come to its end`)
    // The next question counts from two minutes after the last change: an answer at 10:05 makes it
    // 10:07, plus the question's own wait.
    from = Date.parse(conversation.updated_at) + 2 * MINUTE
  }
}
