/*
 * Connects, shows and disconnects the one Telegram bot of the deployment. Whether a bot is
 * configured rests on `settings.telegramBot` alone, while `stored` keeps the details of the latest
 * token for as long as these routes exist.
 */
import { z } from 'zod'
import { isoTime } from '../../clock.ts'
import { invalid } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

/** The number of a bot and its secret, as Telegram hands them out. */
const TOKEN = /^(\d+):[\w-]{6,}$/

/** The bot through which people chat with the deployment. */
export function telegramBotRoutes({ holding }: Routes, { clock, data, settings }: World) {
  const managers = holding('manage_workspace_apps')
  const stored = {
    bot_id: '7781',
    since: isoTime(clock.now()),
    by: null as string | null,
    count: 1,
  }

  function record() {
    const isConfigured = settings.telegramBot !== null
    // Hides what `stored` still holds after a deletion, so that a disconnected bot shows null
    // instead of old details.
    const orNone = <Value>(value: Value) => (isConfigured ? value : null)
    return {
      configured: isConfigured,
      bot_id: orNone(stored.bot_id),
      bot_username: settings.telegramBot,
      bot_display_name: orNone(settings.name),
      credential_generation: orNone(stored.count),
      status: isConfigured ? 'configured' : 'disabled',
      last_validated_at: orNone(stored.since),
      last_error: null,
      last_error_at: null,
      configured_by_user_id: orNone(stored.by),
      created_at: orNone(stored.since),
      updated_at: orNone(stored.since),
    }
  }
  managers.get('/admin/telegram-bot', {}, record)
  const body = z.strictObject({ bot_token: z.string() })
  managers.put('/admin/telegram-bot', { body }, ({ body: { bot_token }, user }) => {
    // The digits before the colon are the bot's id: `123:abcdef` gives `123`. Without a match the
    // empty list leaves `bot_id` undefined.
    const [, bot_id] = TOKEN.exec(bot_token) ?? []
    if (!bot_id) throw invalid('bot_token', `Telegram knows no bot with the token ${bot_token}`)
    // The count goes up with each accepted token, even a repeated one, and a deletion does not
    // reset it.
    Object.assign(stored, { bot_id, by: user.id, count: stored.count + 1 })
    stored.since = isoTime(clock.now())
    // Replacing the token of a connected bot keeps its username.
    settings.telegramBot ??= 'northlight_bot'
    return record()
  })
  managers.delete('/admin/telegram-bot', {}, () => {
    settings.telegramBot = null
    data.telegram.clear()
  })
}
