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
