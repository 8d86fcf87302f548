/*
 * Asks before the Telegram bot is removed, then removes it through the saving helper shared with
 * other lists.
 */
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { listShows, useListSaving } from '@renderer/services/saving/useListSaving'
import type { Applications } from './applicationsOf'

interface RemoveBotDialogProps {
  applications: Applications
  onClose(): void
}

export function RemoveBotDialog({ applications, onClose }: RemoveBotDialogProps) {
  const { bot, notices, telegram } = applications
  const { save, isSaving } = useListSaving('Telegram', bot, notices)

  async function remove() {
    const write = async () => {
      await telegram.removeTelegramBot()
      // The request's answer is not used, so the removed state is written here by hand.
      bot.replace({ configured: false, status: 'disabled' })
    }
    // hasArrived lets a removal whose answer was lost still count as done: the list then shows no
    // bot, or one that is not configured.
    await save(write, {
      done: 'Telegram Bot removed. Existing Telegram Chat history is retained.',
      hasArrived: listShows(bot, (now) => !now?.configured),
    })
    // The result of save is not looked at; the dialog closes once it resolves, and the notices
    // tell the outcome.
    onClose()
  }
  return (
    <ConfirmDialog
      title="Remove Telegram Bot"
      closeLabel="Cancel"
      confirmLabel="Remove bot"
      danger
      busy={isSaving}
      onConfirm={() => void remove()}
      onClose={onClose}
    >
      This removes the webhook and disconnects Telegram identities. Existing Telegram Chat history
      is retained.
    </ConfirmDialog>
  )
}
