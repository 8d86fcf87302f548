/*
 * Ties a person to a Telegram user id once the bot has accepted their code, and reports or removes
 * that tie. The connect route answers through telegramStatus, which other routes can use as well,
 * so both describe a link in the same way.
 */
import { z } from 'zod'
import { isoTime } from '../../clock.ts'
import type { Person } from '../../data/people.ts'
import { ApiError } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

export function telegramStatus({ data, settings }: World, user: Person) {
  const connection = data.telegram.get(user.id)
  return {
    supported: true,
    configured: settings.telegramBot !== null,
    connected: connection !== undefined,
    bot_username: settings.telegramBot,
    telegram_user_id: connection?.telegram_user_id ?? null,
    connected_at: connection?.connected_at ?? null,
  }
}

/** Each person's identity at Telegram, proved by a code of the bot. */
export function telegramRoutes({ signedIn }: Routes, world: World) {
  const { clock, data, settings, telegramBot } = world
  const greeting = z.strictObject({
    telegram_user_id: z.int().positive(),
    verification_code: z.string().min(1),
  })
  signedIn.post('/integrations/telegram/connect', { body: greeting }, ({ body, user }) => {
    if (settings.telegramBot === null) throw new ApiError(503, 'There is no Telegram bot')
    // The code is redeemed before anything is stored, so a rejected code leaves an earlier
    // identity as it was.
    if (!telegramBot.redeem(body)) throw new ApiError(400, 'This code is not valid or has expired')
    const { telegram_user_id } = body
    // Setting replaces the person's earlier entry, and connected_at starts anew with it.
    data.telegram.set(user.id, { telegram_user_id, connected_at: isoTime(clock.now()) })
    return telegramStatus(world, user)
  })
  signedIn.delete('/integrations/telegram', {}, ({ user }) => void data.telegram.delete(user.id))
}
