import { createContext, useContext } from 'react'

/** Opens the e-mails that an agent has prepared in a conversation, for review. */
export type OpenEmailComposer = (conversationId: string) => void

/** Null where they cannot be shown. */
export const EmailComposerContext = createContext<OpenEmailComposer | null>(null)

export const useEmailComposer = (): OpenEmailComposer | null => useContext(EmailComposerContext)
