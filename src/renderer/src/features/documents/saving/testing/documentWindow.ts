/*
 * Opens a document as one window of the program does, against a sample deployment, so that several
 * windows can be played against each other. The person's sign-in carries the session, while a
 * second one sends its commands through requests.hold. The window can show its screen, hear news,
 * come back or be killed; what kill returns can be given to the next openWindow as its drafts.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import type { TestClock } from '@shared/testing/testClock'
import { createDocumentClient } from '@renderer/services/loomwell/knowledge/documentClient'
import { runWebCommand } from '@renderer/services/loomwell/webCommands'
import { createPageDraftKeeper } from '@renderer/services/drafts/draftKeeper'
import { connectAsPage, signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { type DocumentFormat, pageText } from '../documentFormat'
import { saveSessionsOf } from '../saveSessions'
import type { createHeldRequests } from './heldRequests'
import { openPage, openText } from './screens'

interface Surroundings {
  deployment: SampleDeployment
  path: string
  format: DocumentFormat
  clock: TestClock
  requests: ReturnType<typeof createHeldRequests>
  random(): number
}

export type DocumentWindow = Awaited<ReturnType<typeof openWindow>>

/** A window of the program in which the person with that number writes a document. */
export async function openWindow(
  surroundings: Surroundings,
  index: number,
  drafts = createPageDraftKeeper(),
) {
  const { deployment, path, format, clock, requests, random } = surroundings
  const { session: signIn, end, person } = signInTo(deployment, index)
  // What was sent arrives also when its window is gone.
  const sender = connectAsPage(signInTo(deployment, index).session)
  const connection = testConnection(signIn, {
    drafts,
    clock,
    // Uses the sender and not the transport handed in, so a held command can still run after kill
    // has ended the person's sign-in.
    webCommands: (_transport, command, args) =>
      requests.hold(() => runWebCommand(sender, command, args)),
  })
  // Reads do not pass through requests.hold, so news can be fetched while writes are held back.
  const read = () => createDocumentClient(sender).readDocument(path)
  const sessions = saveSessionsOf(connection)
  const session = sessions.of(await read(), format)
  // Held apart from any screen, so that comeBack can close one and open another on the same
  // session.
  sessions.hold(session)
  // It looks for what was left over.
  await new Promise(setImmediate)

  const open = () => (format === pageText ? openPage(session, random) : openText(session))
  let screen = open()
  return {
    index,
    session,
    state: session.store.getState,
    // A function, because comeBack replaces the screen; a plain property would go on naming the
    // first one.
    screen: () => screen,
    hearNews: async () => session.receive(await read()),
    comeBack() {
      screen.close()
      screen = open()
    },
    /** Returns what is on the disk. */
    async kill() {
      const owner = { instanceId: deployment.origin, userId: person.id }
      // Copied into a keeper of its own before the sign-in ends, so nothing that happens to the
      // old drafts afterwards reaches what is returned.
      const onDisk = createPageDraftKeeper()
      for (const [chat, text] of Object.entries(await drafts.read(owner)))
        await onDisk.write({ ...owner, chat, text })
      end()
      return onDisk
    },
  }
}
