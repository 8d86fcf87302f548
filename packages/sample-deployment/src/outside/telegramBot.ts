import { newCode } from '../ids.ts'

/** What the bot answers to whoever writes to it: their number, and a code that works once. */
interface TelegramGreeting {
  telegram_user_id: number
  verification_code: string
}

/** A bot at Telegram through which people chat with the deployment. */
export interface TelegramBot {
  greet(telegramUserId?: number): TelegramGreeting
  /** Whether this code was given to this person. It works once. */
  redeem(greeting: TelegramGreeting): boolean
}

export function createTelegramBot(): TelegramBot {
  const codes = new Map<number, string>()
  return {
    greet(telegram_user_id = 123_456_789) {
      const verification_code = newCode(6, '0123456789')
      codes.set(telegram_user_id, verification_code)
      return { telegram_user_id, verification_code }
    },
    redeem({ telegram_user_id, verification_code }) {
      const isRight = codes.get(telegram_user_id) === verification_code
      return isRight && codes.delete(telegram_user_id)
    },
  }
}
