import { nextFrame } from '@renderer/kit/lib/nextFrame'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { Connection } from '@renderer/services/session/connection'
import type { Drafts } from '@renderer/services/drafts/createDrafts'
import {
  forgetSent,
  keepSent,
  returnedKey,
  returnedTexts,
  type SentText,
  takeFromDraft,
} from '@renderer/services/drafts/sentMessages'
import { filesKeyOf, textOfFiles, withKeptFiles } from '../threads/keptFiles'
import { sentTexts } from '../threads/unacceptedText'
import { hasTakenSteer } from '../turns/deliverSteer'
import { createScopedChatSession } from './createScopedChatSession'
import type {
  ScopedChatPorts,
  ScopedChatSession,
  ScopedChatSessionSnapshot,
} from './scopedChatTypes'

/** The side chats of one session. They stay while their views come and go. */
export interface ScopedChats {
  /** The chat beside the document, folder or agent with this path. */
  getOrCreateScopedChatSession(path: string): ScopedChatSession
}

export function createScopedChats(
  connection: Connection,
  { drafts, ...display }: ScopedChatOptions = { nextFrame },
): ScopedChats {
  const ports: ScopedChatPorts = {
    ...connection,
    ...display,
    client: createChatClient(connection.transport),
  }
  const sessions = new Map<string, ScopedChatSession>()
  return {
    getOrCreateScopedChatSession(path) {
      const known = sessions.get(path)
      if (known) return known
      const session = createScopedChatSession(path, ports)
      const made = drafts ? countedOnce(session, drafts, draftKeyOf(path)) : session
      if (drafts) {
        followSent(made, drafts, draftKeyOf(path))
        keepFiles(made, drafts, filesKeyOf(draftKeyOf(path)))
      }
      sessions.set(path, made)
      return made
    },
  }

  /** The files of the next message go with its text: into all windows, and through a restart. */
  function keepFiles({ attachments }: ScopedChatSession, drafts: Drafts, key: string) {
    function show() {
      const files = withKeptFiles(attachments.read(), drafts.textOf(key))
      if (files !== attachments.read()) attachments.write(files)
    }
    show()
    const { signal } = connection.session
    attachments.store.subscribe((files) => {
      if (!signal.aborted) drafts.write(key, textOfFiles(files))
    })
    const leave = drafts.store.subscribe(({ texts }, before) => {
      if (texts.get(key) !== before.texts.get(key)) show()
    })
    signal.addEventListener('abort', leave)
  }

  /** A message that comes back and is sent again keeps its name. */
  function countedOnce(chat: ScopedChatSession, drafts: Drafts, key: string): ScopedChatSession {
    return {
      ...chat,
      submit(text, attachments) {
        const { conversationId, messages } = chat.store.getState()
        const isUnderWay = (name: string) => messages.some(({ id }) => id === name)
        const isNew = conversationId === null
        return chat.submit(text, attachments, returnedKey(drafts, key, text, isNew, isUnderWay))
      },
    }
  }

  /** What is on its way outlives the program, until the deployment has taken it. */
  function followSent({ store }: ScopedChatSession, drafts: Drafts, key: string) {
    const { signal } = connection.session
    const settled = new Set<string>()
    const underWay = (now: ScopedChatSessionSnapshot) => sentTexts(now, now.steering)
    const textOf = (sent: readonly SentText[]) => sent.map(({ text }) => text).join('\n\n')

    function settleDraft() {
      const { conversationId, messages, status } = store.getState()
      if (signal.aborted || status !== 'ready') return
      const stored = messages.filter((message) => message.kind === 'stored')
      const isUnderWay = (id: string) => underWay(store.getState()).some((each) => each.key === id)
      for (const message of returnedTexts(drafts, key, stored, isUnderWay)) {
        if (!message.turnId || settled.has(message.key)) continue
        settled.add(message.key)
        hasTakenSteer(connection, conversationId, message).then(
          (isTaken) => isTaken && takeFromDraft(drafts, key, message),
          () => undefined, // The person has left.
        )
      }
    }

    store.subscribe((now, before) => {
      const hasNews = now.messages !== before.messages || now.steering !== before.steering
      if (!hasNews || signal.aborted) return
      const [sent, was] = [underWay(now), underWay(before)]
      if (textOf(sent) !== textOf(was)) drafts.writeSent(key, textOf(sent))
      for (const each of sent)
        if (!was.some((other) => other.key === each.key)) keepSent(drafts, key, each)
      for (const each of was)
        if (!sent.some((other) => other.key === each.key)) forgetSent(drafts, each)
      settleDraft()
    })
    const leave = drafts.store.subscribe(({ texts }, before) => {
      if (texts.get(key) !== before.texts.get(key)) settleDraft()
    })
    signal.addEventListener('abort', leave)
  }
}

interface ScopedChatOptions extends Pick<ScopedChatPorts, 'nextFrame'> {
  /** Without them, what was not taken is gone with the window. */
  drafts?: Drafts
}

/** The draft of the chat about a document. */
export const draftKeyOf = (path: string): string => `document:${path}`
