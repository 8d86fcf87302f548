/*
 * Renders the one dialog that the list has open, chosen by its kind. Both deletions share a path:
 * the dialog closes, the deletion runs on, and a failure is told in a toast because no dialog is
 * left to show it. The instructions dialog gets the save function directly and stays outside that
 * path.
 */
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { toast } from '@renderer/kit/toasts/toastStore'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useConnection } from '@renderer/services/session/connection'
import { ProjectInstructionsDialog } from '../menus/ProjectInstructionsDialog'
import { type OpenDialog, useProjectList } from './projectListState'

/** What the list asks before it deletes something, and the instructions of a project. */
export function ProjectListDialog(dialog: OpenDialog) {
  const { chat, project, onDeleteChatProject, appBusy, openDialog } = useProjectList()
  const onClose = () => openDialog(null)
  // The function below keeps the session of the render in which the deletion was confirmed, so it
  // can tell later whether that one has ended.
  const session = useConnection()?.session

  /** The dialog goes at once; whoever is still there hears of a failure. */
  async function deleteIt(what: string, run: () => Promise<void>) {
    onClose()
    try {
      await run()
    } catch (failure) {
      // A session that ended meanwhile makes the failure moot, so no toast appears. Without any
      // session the check is undefined and the toast is shown.
      if (session?.signal.aborted) return
      toast.error(`The ${what} could not be deleted. ${formatLoomwellError(failure)}`)
    }
  }
  // Spread first in both confirmations, so each adds only its own texts and action. While the app
  // is busy, both wait.
  const shared = { confirmLabel: 'Delete', danger: true, waiting: appBusy, onClose }

  switch (dialog.kind) {
    case 'delete-chat':
      return (
        <ConfirmDialog
          {...shared}
          title="Delete chat?"
          ariaLabel="Confirm delete chat"
          closeLabel="Close delete confirmation"
          onConfirm={() =>
            void deleteIt('chat', () => chat.deleteConversation(dialog.conversation.id))
          }
        >
          This cannot be undone.
        </ConfirmDialog>
      )
    // Uses the callback from the list's props, not the project controller, since the chats have to
    // move out before the project goes.
    case 'delete-project':
      return (
        <ConfirmDialog
          {...shared}
          title="Delete project?"
          ariaLabel="Confirm delete project"
          closeLabel="Close delete project confirmation"
          onConfirm={() => void deleteIt('project', () => onDeleteChatProject(dialog.project.id))}
        >
          “{dialog.project.name}” will be deleted. Its chats will move back to General.
        </ConfirmDialog>
      )
    case 'instructions':
      return (
        <ProjectInstructionsDialog
          project={dialog.project}
          onSave={project.updateProjectInstructions}
          onClose={onClose}
        />
      )
  }
}
