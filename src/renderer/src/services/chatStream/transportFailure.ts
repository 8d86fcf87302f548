/** Why a turn failed whose message may have arrived all the same. */
export const UNCONFIRMED = 'Could not confirm whether the message was sent.'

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
