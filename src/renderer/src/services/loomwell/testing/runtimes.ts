import { commandHandlers } from '@main/loomwellClient/commands'
import { withLoomwellErrorEnvelope } from '@main/ipc/errorEnvelope'
import type { UploadProgressEvent } from '@shared/bridge'
import type { Session } from '@shared/session'
import { systemClock } from '@shared/time/clock'
import { connectAsPage } from '../../session/testing/signIn'
import { createLoomwellTransport, type LoomwellTransport } from '../transport'
import { runWebCommand } from '../webCommands'

/** Reaches the session's deployment as a window of the program does: by the commands of the main process. */
export const connectAsWindow = (
  session: Session,
  onUploadProgress?: (event: UploadProgressEvent) => void,
): LoomwellTransport =>
  createLoomwellTransport(session, {
    clock: systemClock,
    webCommands: runWebCommand,
    bridge: {
      invoke: (command, args = {}) =>
        withLoomwellErrorEnvelope(async () => {
          const run = commandHandlers[command]
          if (!run) throw new Error(`Unknown backend command: "${command}".`)
          return run(args, { baseUrl: session.apiBase, onUploadProgress })
        }),
    },
  })

/** Both ways in which a screen reaches its deployment. */
export const runtimes: [name: string, connect: (session: Session) => LoomwellTransport][] = [
  ['on a web page', connectAsPage],
  ['in the program', (session) => connectAsWindow(session)],
]
