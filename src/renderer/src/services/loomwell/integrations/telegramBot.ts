import { type Checked, flag, having, nullable, text } from '@shared/json/checks'
import { admit } from '../invalidAnswer'
import { requestOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'
import { createIntegrationClient } from './integrationClient'
import { isTelegramStatus } from './integrationRecords'

const isTelegramBot = having(
  {
    configured: flag,
    /** "disabled", "staging", "configured" or "error". */
    status: text,
  },
  {
    bot_username: nullable(text),
    bot_display_name: nullable(text),
    last_error: nullable(text),
  },
)
/** The bot through which people chat with the deployment from Telegram. */
export type TelegramBot = Checked<typeof isTelegramBot>

export type TelegramBotClient = ReturnType<typeof createTelegramBotClient>

export function createTelegramBotClient(transport: LoomwellTransport) {
  const request = requestOf(transport)
  const { getIntegrationSettingsStatus } = createIntegrationClient(transport)
  return {
    /** Null where the deployment cannot have one. */
    async getTelegramBot(): Promise<TelegramBot | null> {
      const { telegram } = await getIntegrationSettingsStatus()
      if (!isTelegramStatus(telegram) || !telegram.supported) return null
      return admit(await request('GET /admin/telegram-bot'), isTelegramBot)
    },
    /** The token is stored and never shown again. */
    configureTelegramBot: async (bot_token: string) =>
      admit(await request('PUT /admin/telegram-bot', {}, { bot_token }), isTelegramBot),
    removeTelegramBot: () => request('DELETE /admin/telegram-bot'),
  }
}
