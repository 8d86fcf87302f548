/*
 * Holds the two dialogs that link and unlink Telegram. Both save a request and then show the new
 * status through the shared accounts object, which also reads the statuses again. If a request
 * fails, they look in the statuses for the state they wanted before taking it as failed. The
 * connect dialog stays open after a failure so that the input can be corrected, while the
 * disconnect dialog closes either way.
 */
import { type FormEvent, useState } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { TextField } from '@renderer/kit/controls/TextField'
import {
  isTelegramStatus,
  type TelegramStatus,
} from '@renderer/services/loomwell/integrations/integrationRecords'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import { listShows } from '@renderer/services/saving/useListSaving'
import type { Connections } from '../connectionsOf'

interface TelegramDialogProps {
  connections: Connections
  status: TelegramStatus
  botName: string
  onClose(): void
}

/** The number that the bot says; null for anything else, such as the person's name there. */
function parseTelegramId(text: string): number | null {
  const id = /^\d+$/.test(text.trim()) ? Number(text) : 0
  // Beyond the safe range a number is rounded and would name another ID: 9007199254740993 would
  // become 9007199254740992. Such input gives null.
  return Number.isSafeInteger(id) && id > 0 ? id : null
}

export function ConnectTelegramDialog(props: TelegramDialogProps) {
  const { connections, status, botName, onClose } = props
  const { accounts, client, notices } = connections
  const [id, setId] = useState('')
  const [code, setCode] = useState('')
  // setError lets the input checks use the same error line in the form as a failed save.
  const { save, isSaving, error, setError } = useDeploymentSaving('Telegram', {
    done: 'Telegram connected successfully.',
    tell: notices.tellSuccess,
  })

  async function submit(event: FormEvent) {
    event.preventDefault()
    const userId = parseTelegramId(id)
    if (userId === null) return setError('Enter the numeric Telegram user ID sent by the bot.')
    // The form has noValidate, so the browser does not stop an empty required field and the check
    // has to be made here.
    if (!code.trim()) return setError('Enter the verification code sent by the bot.')
    const write = async () => {
      // Just the link's own fields are taken from the answer; the rest, such as the bot's name,
      // stays as it was in status.
      const { connected, telegram_user_id, connected_at } = await client.connectTelegram(
        userId,
        code.trim(),
      )
      accounts.show({ telegram: { ...status, connected, telegram_user_id, connected_at } })
    }
    // The code works once: after a lost answer the next attempt, also one of the browser's own, is refused.
    const hasArrived = async () => {
      // Asks the server directly instead of trusting the stored statuses. The ID must match too: a
      // link to another Telegram user does not show that this attempt worked.
      const { telegram } = await client.getIntegrationSettingsStatus()
      const isThere =
        isTelegramStatus(telegram) && telegram.connected && telegram.telegram_user_id === userId
      // In this case write failed before its own show, so the status is shown from here.
      if (isThere) accounts.show({ telegram })
      return isThere
    }
    // Refusals count as unknown as well, since a refusal may answer a repeat of an attempt that
    // had already succeeded.
    const options = { hasArrived, isUnknown: () => true, secrets: [code] }
    if (await save(write, options)) onClose()
  }

  return (
    <AppModal
      ariaLabel="Connect Telegram"
      title="Connect Telegram"
      description={`Message ${botName} and enter the Telegram user ID and one-time verification code it sends you.`}
      closeLabel="Cancel"
      onClose={isSaving ? () => {} : onClose}
    >
      <form className="connect-form" noValidate onSubmit={(event) => void submit(event)}>
        <TextField
          autoFocus
          required
          label="Telegram user ID"
          inputMode="numeric"
          autoComplete="off"
          maxLength={64}
          placeholder="123456789"
          hint="Use the exact numeric ID shown by the bot, not your username."
          readOnly={isSaving}
          value={id}
          onChange={({ target }) => setId(target.value)}
        />
        <TextField
          required
          label="Verification code"
          autoComplete="one-time-code"
          maxLength={256}
          placeholder="Enter the one-time code"
          readOnly={isSaving}
          value={code}
          onChange={({ target }) => setCode(target.value)}
        />
        {error && <FormMessage role="alert">{error}</FormMessage>}
        <div className="app-modal-actions">
          <Button waiting={isSaving} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" variant="primary" loading={isSaving}>
            Connect Telegram
          </Button>
        </div>
      </form>
    </AppModal>
  )
}

export function DisconnectTelegramDialog({ connections, status, onClose }: TelegramDialogProps) {
  const { accounts, client, notices } = connections
  // This dialog has no place for an error, so failures go to the notices along with successes.
  const { save, isSaving } = useDeploymentSaving('Telegram', { tell: notices.tell })

  async function disconnect() {
    const write = async () => {
      await client.disconnectTelegram()
      // Clears the link but keeps the bot's name, which the row still needs for its description.
      accounts.show({
        telegram: { ...status, connected: false, telegram_user_id: null, connected_at: null },
      })
    }
    await save(write, {
      done: 'Telegram disconnected. Your Telegram Chat history remains in Loomwell.',
      // As with connecting, a failure does not prove that nothing happened; a Telegram status that
      // is no longer connected counts as done.
      isUnknown: () => true,
      hasArrived: listShows(
        accounts.statuses,
        ({ telegram }) => isTelegramStatus(telegram) && !telegram.connected,
      ),
    })
    // Runs whatever came of the save, because the outcome is told in the notices. After a failure
    // the row still offers Disconnect.
    onClose()
  }

  return (
    <ConfirmDialog
      title="Disconnect Telegram"
      closeLabel="Cancel"
      confirmLabel="Disconnect"
      danger
      busy={isSaving}
      onConfirm={() => void disconnect()}
      onClose={onClose}
    >
      New Telegram messages will no longer reach Loomwell. Existing Chat history will be kept.
    </ConfirmDialog>
  )
}
