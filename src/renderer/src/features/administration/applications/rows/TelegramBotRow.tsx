/*
 * Shows the workspace Telegram bot as a settings row that follows the bot record alone and keeps
 * no state. The configured flag chooses between an Install button and the pair for rotating and
 * removing, while status chooses the badge and whether the last error appears below. Every action
 * is handed to the parent.
 */
import { KeyRound, Trash2 } from 'lucide-react'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { AppRow, AppStatus } from '@renderer/kit/settings/AppRow'
import type { TelegramBot } from '@renderer/services/loomwell/integrations/telegramBot'

interface TelegramBotRowProps {
  bot: TelegramBot
  /**
   * Called for the first installation and for a rotation alike; bot.configured tells the two
   * apart.
   */
  onRequestToken(): void
  onRemove(): void
}

export function TelegramBotRow({ bot, onRequestToken, onRemove }: TelegramBotRowProps) {
  // Null or empty when there is nothing to name, and the line below the description is then left
  // out.
  const handle = botHandle(bot)
  return (
    <AppRow
      label="Telegram"
      logoKey="telegram"
      status={<BotStatus {...bot} />}
      description="Run the workspace Telegram bot so people can chat with Loomwell from Telegram. One bot token from BotFather, stored write-only and never displayed again."
      actions={
        bot.configured ? (
          <>
            <IconButton
              variant="borderless"
              aria-label="Rotate Telegram token"
              title="Rotate token"
              onClick={onRequestToken}
            >
              <KeyRound />
            </IconButton>
            <IconButton
              variant="borderless"
              aria-label="Remove Telegram"
              title="Remove"
              onClick={onRemove}
            >
              <Trash2 />
            </IconButton>
          </>
        ) : (
          <Button aria-label="Install Telegram" onClick={onRequestToken}>
            Install
          </Button>
        )
      }
    >
      {handle && <small>{handle}</small>}
      {bot.status === 'error' && bot.last_error && (
        <FormMessage role="alert">{bot.last_error}</FormMessage>
      )}
    </AppRow>
  )
}

function botHandle({ configured, bot_display_name, bot_username }: TelegramBot) {
  if (!configured) return null
  return bot_username ? `@${bot_username.replace(/^@/, '')}` : bot_display_name
}

/**
 * A bot without configuration gets no badge, whatever its status says, because the Install button
 * already tells the state.
 */
function BotStatus({ configured, last_error, status }: TelegramBot) {
  if (!configured) return null
  switch (status) {
    case 'configured':
      return (
        <AppStatus
          tone="good"
          detail="The Telegram webhook is configured and the bot is ready to receive messages."
        >
          Ready
        </AppStatus>
      )
    // The same last_error also appears as an alert under the row; the general sentence steps in
    // here when the error is missing or empty.
    case 'error':
      return (
        <AppStatus
          tone="warn"
          detail={
            last_error || 'Telegram setup needs attention before the bot can receive messages.'
          }
        >
          Needs attention
        </AppStatus>
      )
    case 'staging':
      return (
        <AppStatus tone="caution" detail="Telegram webhook setup is still in progress.">
          Setting up
        </AppStatus>
      )
    // A status that is not listed above shows no badge, while the row and its buttons go on
    // working, since those depend on configured.
    default:
      return null
  }
}
