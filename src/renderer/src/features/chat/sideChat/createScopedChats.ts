import { nextFrame } from '@renderer/kit/lib/nextFrame'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { Connection } from '@renderer/services/session/connection'
import type { Drafts } from '@renderer/services/drafts/createDrafts'
import {
  createReturnedMessages,
  type ReturnedMessages,
} from '@renderer/services/drafts/returnedMessages'
import {
  forgetSent,
  keepSent,
  returnedKey,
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
      const made = drafts ? withDraft(session, drafts, draftKeyOf(path)) : session
      sessions.set(path, made)
      return made
    },
  }

  function withDraft(session: ScopedChatSession, drafts: Drafts, key: string): ScopedChatSession {
    const returned = createReturnedMessages(drafts)
    followSent(session, drafts, key, returned)
    keepFiles(session, drafts, filesKeyOf(key))
    return countedOnce(session, drafts, key, returned)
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

  /**
   * A message that comes back and is sent again keeps its name. What carries it on waits until it is known whether
   * it has arrived.
   */
  function countedOnce(
    chat: ScopedChatSession,
    drafts: Drafts,
    key: string,
    returned: ReturnedMessages,
  ): ScopedChatSession {
    return {
      ...chat,
      submit(text, attachments) {
        const { conversationId, messages } = chat.store.getState()
        const isUnderWay = (name: string) => messages.some(({ id }) => id === name)
        const name = returnedKey(drafts, key, text, conversationId === null, isUnderWay)
        if (!name && returned.isDoubtful(key)) return false
        return chat.submit(text, attachments, name)
      },
    }
  }

  /** What is on its way outlives the program, until the deployment has taken it. */
  function followSent(
    { refresh, store }: ScopedChatSession,
    drafts: Drafts,
    key: string,
    returned: ReturnedMessages,
  ) {
    const { signal } = connection.session
    const underWay = (now: ScopedChatSessionSnapshot) => sentTexts(now, now.steering)
    const textOf = (sent: readonly SentText[]) => sent.map(({ text }) => text).join('\n\n')

    function settleDraft(isJustRead: boolean) {
      const { conversationId, messages, status } = store.getState()
      if (signal.aborted || status !== 'ready') return
      const stored = messages.filter((message) => message.kind === 'stored')
      const isUnderWay = (id: string) => underWay(store.getState()).some((each) => each.key === id)
      returned.settle({ draft: key, stored, isUnderWay }, async (message) => {
        if (!message.turnId) return isJustRead ? undefined : refresh()
        const isTaken = await hasTakenSteer(connection, conversationId, message).catch(
          () => false, // The person has left.
        )
        if (isTaken) takeFromDraft(drafts, key, message)
      })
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
      settleDraft(true)
    })
    const leave = drafts.store.subscribe(({ texts }, before) => {
      if (texts.get(key) !== before.texts.get(key)) settleDraft(false)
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
