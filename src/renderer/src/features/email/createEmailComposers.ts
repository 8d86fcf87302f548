import type { ChatActivity } from '@renderer/services/loomwell/workspaceEvents'
import {
  createEmailComposer,
  type EmailComposer,
  type EmailComposerPorts,
  isAboutEmail,
} from './createEmailComposer'

interface EmailComposersPorts extends Omit<
  EmailComposerPorts,
  'conversationId' | 'isShown' | 'onUnsent'
> {
  /** An e-mail that is not on screen any more could not be sent. */
  onUnsent(message: string, openAgain: () => void): () => void
  openConversation(id: string): void
}

/** One composer for each chat: what is open beside one is there again when people come back to it. */
export interface EmailComposers {
  of(conversationId: string): EmailComposer
  open(conversationId: string): void
  /** To be called with the chat on screen, null for none. */
  enter(conversationId: string | null): void
  /** An agent is at work in some chat. */
  followActivity(activity: ChatActivity): void
  closeAll(): void
}

export function createEmailComposers({
  onUnsent,
  openConversation,
  ...ports
}: EmailComposersPorts): EmailComposers {
  const composers = new Map<string, EmailComposer>()
  let shown: string | null = null

  function create(conversationId: string): EmailComposer {
    const composer = createEmailComposer({
      ...ports,
      conversationId,
      isShown: () => shown === conversationId,
      onUnsent: (message) =>
        onUnsent(message, () => {
          openConversation(conversationId)
          composer.open()
        }),
    })
    composers.set(conversationId, composer)
    return composer
  }
  const of = (conversationId: string) => composers.get(conversationId) ?? create(conversationId)

  return {
    of,
    open: (conversationId) => of(conversationId).open(),
    enter(conversationId) {
      const left = shown
      shown = conversationId
      // People look at hundreds of chats while a window is open, and few of them have e-mails.
      if (left !== null && left !== shown && composers.get(left)?.isUnused()) composers.delete(left)
    },
    followActivity(event) {
      if (isAboutEmail(event.activity)) of(event.conversationId).followActivity(event)
    },
    closeAll: () => composers.forEach((composer) => composer.close()),
  }
}
