/*
 * Runs the saving of a tool server form and decides when its editor may close. A submit goes
 * through save to the server store, and only a successful one forgets the stored state and ends
 * the editor with what was edited; cancel ends it without.
 */
import { isOutcomeUnknown } from '@renderer/services/loomwell/transport'
import { wordDeploymentFailure } from '@renderer/services/saving/useDeploymentSaving'
import { useListSaving } from '@renderer/services/saving/useListSaving'
import type { Connections } from '../connectionsOf'
import type { EditedServer, ServerEditor } from './createServerEditor'
import { FormProblem } from './serverForm'

const isFormProblem = (cause: unknown): cause is FormProblem => cause instanceof FormProblem

/** Stores the form of a tool server, and keeps it open when not all of it was stored. */
export function useServerSaving(connections: Connections, editor: ServerEditor) {
  const { notices, serverStore, toolServers } = connections
  const { save, isSaving } = useListSaving('MCP server', toolServers, notices, serverStore.saving)

  async function submit(edited: EditedServer) {
    const { record, form } = edited
    const isSaved = await save((signal) => serverStore.write(edited, editor.follow, signal), {
      // A FormProblem comes from building the payload, so its outcome is known and its own message
      // is shown.
      isUnknown: (cause) => !isFormProblem(cause) && isOutcomeUnknown(cause),
      failure: (cause) => (isFormProblem(cause) ? cause.message : wordDeploymentFailure(cause)),
      secrets: form.headers.map(({ value }) => value),
      ...(record
        ? { done: 'MCP server updated.' }
        : {
            done: 'MCP server added.',
            // Only a new server gets this check, as it has no record yet.
            hasArrived: () => serverStore.hasArrived(form),
          }),
    })
    // Returning here keeps the form open with its entries after a failure.
    if (!isSaved) return
    serverStore.forget()
    editor.end(edited)
  }

  function cancel() {
    notices.tell(null)
    serverStore.forget()
    editor.end()
  }

  return { submit, cancel, isSaving }
}
