import type { UploadProgressEvent } from '@shared/bridge'
import type { JsonRecord } from '@shared/json/records'
import type { Clock } from '@shared/time/clock'

/** What a command needs to know of the call that it serves. */
export interface CommandContext {
  /** API base of the deployment that was active when the call arrived. */
  readonly baseUrl: string
  readonly onUploadProgress?: (event: UploadProgressEvent) => void
  /** Takes the fresh record of the user whom the token belongs to. */
  readonly onCurrentUserUpdated?: (accessToken: string, user: unknown) => void
  /** Says whether a page can show this picture. */
  readonly canBeDrawn?: (picture: { type: string; bytes: Uint8Array }) => Promise<boolean>
  readonly clock?: Clock
}

export type CommandHandler = (args: JsonRecord, context: CommandContext) => Promise<unknown>
