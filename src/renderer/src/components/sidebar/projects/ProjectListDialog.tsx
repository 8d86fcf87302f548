/*
 * Shows the one dialog that the list has open, picked by its kind. The two deletions share a
 * confirmation whose button runs deleteIt, which closes first, then waits and reports a failure as
 * a toast. Instructions go to a dialog of their own, which receives the save and close callbacks
 * directly.
 */
import { ConfirmDialog } from '@renderer/components/common/ConfirmDialog'
import { toast } from '@renderer/components/toast/toastStore'
import type { ChatProject } from '@renderer/services/loomwell/chats/chatProject'
import type { ConversationSummary } from '@renderer/services/loomwell/chats/conversationSummary'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useConnection } from '@renderer/session/connection'
import { ProjectInstructionsDialog } from '../menus/ProjectInstructionsDialog'

/**
 * The kind settles which record comes along, so a chat deletion without its conversation does not
 * compile.
 */
export type OpenDialog =
  | { kind: 'delete-chat'; conversation: ConversationSummary }
  | { kind: 'delete-project'; project: ChatProject }
  | { kind: 'instructions'; project: ChatProject }

type ProjectListDialogProps = OpenDialog & {
  isBusy: boolean
  onDeleteConversation(id: string): Promise<void>
  onDeleteProject(id: string): Promise<void>
  onSaveInstructions(projectId: string, instructions: string | null): Promise<void>
  onClose(): void
}

/** What the list asks before it deletes something, and the instructions of a project. */
export function ProjectListDialog(props: ProjectListDialogProps) {
  // The props stay in one object because the switch on props.kind narrows it; kind and record
  // taken apart up front would lose that link.
  const { isBusy, onClose } = props
  const session = useConnection()?.session

  /** The dialog goes at once; whoever is still there hears of a failure. */
  async function deleteIt(what: string, run: () => Promise<void>) {
    // Closing unmounts this component, but the closure goes on running, so the failure is reported
    // through the toast store and not through state here.
    onClose()
    try {
      await run()
    } catch (failure) {
      // A request cut off by the end of the session is no news to anybody. Without a connection
      // the signal is undefined and the toast still appears.
      if (session?.signal.aborted) return
      toast.error(`The ${what} could not be deleted. ${formatLoomwellError(failure)}`)
    }
  }
  // isBusy disables only the confirming button; the dialog can still be closed.
  const shared = { confirmLabel: 'Delete', danger: true, confirmDisabled: isBusy, onClose }

  switch (props.kind) {
    case 'delete-chat':
      return (
        <ConfirmDialog
          {...shared}
          title="Delete chat?"
          ariaLabel="Confirm delete chat"
          closeLabel="Close delete confirmation"
          onConfirm={() =>
            void deleteIt('chat', () => props.onDeleteConversation(props.conversation.id))
          }
        >
          This cannot be undone.
        </ConfirmDialog>
      )
    case 'delete-project':
      return (
        <ConfirmDialog
          {...shared}
          title="Delete project?"
          ariaLabel="Confirm delete project"
          closeLabel="Close delete project confirmation"
          onConfirm={() => void deleteIt('project', () => props.onDeleteProject(props.project.id))}
        >
          “{props.project.name}” will be deleted. Its chats will move back to General.
        </ConfirmDialog>
      )
    case 'instructions':
      return (
        <ProjectInstructionsDialog
          project={props.project}
          onSave={props.onSaveInstructions}
          onClose={onClose}
        />
      )
  }
}
