/** A stream that gave up reconnecting. The turn may still run; a later connection to it clears the failure. */
export class ChatTransportError extends Error {
  override readonly name = 'ChatTransportError'

  constructor(
    readonly conversationId: string | null,
    readonly turnId: string | null,
  ) {
    super('Connection lost. Please try again.')
  }
}

/** The failure that a thread keeps: a worded text, or a lost connection to a known turn. */
export type ChatThreadFailure =
  | string
  | {
      kind: 'transport'
      message: string
      conversationId: string
      turnId: string
      generationId: string
    }

export function chatThreadFailure(
  error: unknown,
  message: string,
  generationId: string,
): ChatThreadFailure {
  if (!(error instanceof ChatTransportError)) return message
  const { conversationId, turnId } = error
  if (!conversationId || !turnId) return message
  return { kind: 'transport', message, conversationId, turnId, generationId }
}
