/*
 * Shows the Telegram link as a row and opens the dialog that connects or disconnects it. The row's
 * own state is just which dialog is open, null meaning none, and closing sets it back. The link
 * itself comes in as a prop; the dialogs write their result to the shared statuses, not to this
 * row.
 */
import { Unplug } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { StatusPill } from '@renderer/kit/controls/StatusPill'
import { AppRow } from '@renderer/kit/settings/AppRow'
import type { TelegramStatus } from '@renderer/services/loomwell/integrations/integrationRecords'
import type { Connections } from '../connectionsOf'
import { localTime } from '../localTime'
import { ConnectTelegramDialog, DisconnectTelegramDialog } from './TelegramDialogs'
import type { RowPlace } from './useRows'

interface TelegramRowProps {
  connections: Connections
  status: TelegramStatus
  place: RowPlace
}

/** Lets people chat from Telegram. The bot there says who they are. */
export function TelegramRow({ connections, status, place }: TelegramRowProps) {
  const { connected, telegram_user_id, connected_at } = status
  const [question, setQuestion] = useState<'connect' | 'disconnect' | null>(null)
  // Used for the description and handed to the dialog, so both call the bot by the same name.
  const botName = botNameOf(status)
  // Both dialogs take the same props, so one element below serves for either. While question is
  // null this picks the disconnect dialog, but nothing is drawn.
  const Dialog = question === 'connect' ? ConnectTelegramDialog : DisconnectTelegramDialog

  return (
    <AppRow
      {...place}
      label="Telegram"
      logoKey="telegram"
      description={`Chat with Loomwell through ${botName}.`}
      status={connected && <StatusPill tone="good">Connected</StatusPill>}
      actions={
        connected ? (
          <IconButton
            variant="borderless"
            aria-label="Disconnect Telegram"
            title="Disconnect"
            onClick={() => setQuestion('disconnect')}
          >
            <Unplug />
          </IconButton>
        ) : (
          <Button onClick={() => setQuestion('connect')}>Connect</Button>
        )
      }
    >
      {connected && (
        <small title={`Connected ${localTime(connected_at)}`}>
          Telegram ID {telegram_user_id ?? 'Unknown'}
        </small>
      )}
      {question && (
        <Dialog
          connections={connections}
          status={status}
          botName={botName}
          onClose={() => setQuestion(null)}
        />
      )}
    </AppRow>
  )
}

const botNameOf = ({ bot_username }: TelegramStatus) =>
  bot_username ? `@${bot_username.replace(/^@/, '')}` : 'the Telegram bot'
