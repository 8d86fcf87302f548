import { providedValue } from '@renderer/kit/lib/providedValue'

/** How the window is doing for its person. */
export interface WindowStatus {
  /** Somebody waits for something; an answer that arrives in a chat is no part of it. */
  appBusy: boolean
  /** The one line that says what went wrong; empty when nothing did. */
  error: string
  /** The connection to the deployment is lost. The window connects again by itself. */
  isUnreachable: boolean
}

export const [WindowStatusProvider, useWindowStatus] = providedValue<WindowStatus>(
  'the status of the window',
)
