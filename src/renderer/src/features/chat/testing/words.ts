import type { ChatWindow } from './chatWindow'
import type { WindowedProgram } from '@renderer/services/drafts/testing/windowedProgram'
import { PLACES, type Place, type StoredChat, type World } from './world'

/** Where people write besides the chats of their own: the chat beside a document, and the calendar's. */
export type Side = 'beside' | 'calendar'

interface Word {
  text: string
  place: Place
  /** Where it was written: the key of a thread, or one of the others. */
  home: string
  /** Its person has logged out, or has asked something else instead. */
  mayBeGone: boolean
  /** Its person has stopped or taken back the message before its receipt: it may be offered once more. */
  mayBeOffered: boolean
}

export type Words = ReturnType<typeof createWords>

const wordsIn = (text: string): string[] => text.match(/\bw\d+\b/g) ?? []

/** Every word that people write. In the end each is in one message, or in one draft. */
export function createWords(
  world: World,
  program: WindowedProgram,
  windows: readonly ChatWindow[],
) {
  const words: Word[] = []
  /** The messages that ever held a word, with the chats of these messages. */
  const messages = new Map<string, Map<string, string>>()
  /** Two windows may both send a chat that was begun in one of them. */
  const chatsOfThreads = new Map<string, Set<string>>()

  const homeOf = ({ calendar_context, id, scoped_loomwell_path }: StoredChat): string => {
    if (scoped_loomwell_path) return 'beside'
    return calendar_context ? 'calendar' : id
  }

  function look() {
    for (const place of PLACES)
      for (const chat of world.chatsOf(place))
        for (const { id, text } of saidIn(chat))
          for (const word of wordsIn(text))
            messages.set(word, (messages.get(word) ?? new Map()).set(id, homeOf(chat)))
    for (const { chat, place } of windows)
      for (const { conversationId, key } of chat.store.getState().chatThreads.values()) {
        if (!conversationId) continue
        const name = `${place} ${key}`
        chatsOfThreads.set(name, (chatsOfThreads.get(name) ?? new Set()).add(conversationId))
      }
  }

  function problemOf({ text, place, home, mayBeGone, mayBeOffered }: Word): string | null {
    const { data, origin } = world.deployments[place]
    const owner = { instanceId: origin, userId: data.people[0]?.id ?? '' }
    const drafts = Object.entries(program.draftsOf(owner)).filter(
      ([key, draft]) => !/^(sent|mode):/.test(key) && wordsIn(draft).includes(text),
    )
    const chats = [...(messages.get(text)?.values() ?? [])]
    const where = `${text} of ${place} ${home} is in ${JSON.stringify({ chats, drafts })}`
    if (chats.length > 1) return `carried out twice: ${where}`
    if (chats.length + drafts.length === 0) return mayBeGone ? null : `lost: ${where}`
    if (chats.length + drafts.length > 1 && !mayBeOffered) return `doubled: ${where}`
    const own = chatsOfThreads.get(`${place} ${home}`) ?? new Set([home])
    const isStray = chats.some((chat) => !own.has(chat)) && !home.startsWith('local:')
    return isStray ? `in a wrong chat: ${where}` : null
  }

  const change = (text: string, how: Partial<Word>) => {
    for (const word of words) if (wordsIn(text).includes(word.text)) Object.assign(word, how)
  }

  return {
    look,
    add({ place, shown }: ChatWindow, side?: Side): string {
      const text = `w${words.length}`
      const home = side ?? shown().key
      words.push({ text, place, home, mayBeGone: false, mayBeOffered: false })
      // People carry on what comes back, also where a sentence has no end yet.
      return words.length % 2 ? text : `${text}.`
    },
    mayBeGone: (text: string) => change(text, { mayBeGone: true }),
    mayBeOffered: (text: string) => change(text, { mayBeOffered: true }),
    /** What has just become of a message may be forgotten. */
    kill() {
      for (const word of words) word.mayBeOffered = true
    },
    /** What nobody has sent goes with the log-out. */
    logOut(place: Place) {
      look()
      for (const word of words)
        if (word.place === place && !messages.has(word.text)) word.mayBeGone = true
    },
    problems(): string[] {
      look()
      return words.flatMap((word) => problemOf(word) ?? [])
    },
  }
}

/** What a person has said there: questions, and what an answer has taken up. */
function saidIn({ calendar_context, messages, work }: StoredChat) {
  const questions = messages
    .filter(({ role }) => role === 'user')
    .map(({ attachments = [], content, id }) => ({
      id,
      text: [content, ...attachments.map(({ filename }) => filename)].join('\n'),
    }))
  // The calendar stores a question also when an answer takes it up.
  if (calendar_context) return questions
  const added = work.filter(({ kind }) => kind === 'steering')
  return [...questions, ...added.map(({ text = '', work_item_id: id }) => ({ id, text }))]
}
