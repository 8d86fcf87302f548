import { nextFrame } from '@renderer/kit/lib/nextFrame'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { Connection } from '@renderer/services/session/connection'
import type { Drafts } from '@renderer/services/drafts/createDrafts'
import { filesKeyOf, textOfFiles, withKeptFiles } from '../threads/keptFiles'
import { unacceptedText, withoutTaken } from '../threads/unacceptedText'
import { createScopedChatSession } from './createScopedChatSession'
import type { ScopedChatPorts, ScopedChatSession } from './scopedChatTypes'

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
      const made = createScopedChatSession(path, ports)
      if (drafts) {
        keepSent(made, drafts, draftKeyOf(path))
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

  /** What is on its way outlives the program, until the deployment has taken it. */
  function keepSent({ store }: ScopedChatSession, drafts: Drafts, key: string) {
    store.subscribe(({ messages }, before) => {
      if (messages === before.messages || connection.session.signal.aborted) return
      const text = unacceptedText(messages)
      if (text !== unacceptedText(before.messages)) drafts.writeSent(key, text)
      const isFirstLook = before.conversationId === null && before.messages.length === 0
      if (isFirstLook) drafts.write(key, withoutTaken(drafts.textOf(key), messages))
    })
  }
}

interface ScopedChatOptions extends Pick<ScopedChatPorts, 'nextFrame'> {
  /** Without them, what was not taken is gone with the window. */
  drafts?: Drafts
}

/** The draft of the chat about a document. */
export const draftKeyOf = (path: string): string => `document:${path}`
