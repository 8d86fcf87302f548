/*
 * Sets the rules for passwords and lets people replace one they forgot or still know. A reset
 * request keeps a code in memory and mails it; confirming finds the reset by that code alone,
 * stores the new password and revokes the person's sessions. Pending resets belong to one call of
 * passwordRoutes and are gone when the deployment is created anew. A first password needs a mix of
 * characters, while later ones only need length.
 */
import { z } from 'zod'
import { HOUR } from '../../clock.ts'
import { ApiError, invalid } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { newCode } from '../../ids.ts'
import type { World } from '../../world.ts'

/** Without the letters that people take for digits. */
const RESET_ALPHABET = '0123456789ABCDEFGHJKLMNPQRSTUVWXYZ'

/**
 * One person can have several of these at once: a new request adds a code and leaves the earlier
 * ones as they are.
 */
interface PasswordReset {
  code: string
  userId: string
  expiresAt: number
}

const LONGEST = 256

/** The rule for the first password of an account. */
export function requireMixedPassword(password: string, field: string) {
  // Whatever is neither an ASCII letter nor a digit counts as the symbol, a space or an é
  // included. So 'lamp shade 9' passes: it has letters, a 9, spaces, and 12 characters in all.
  const meets = [/[A-Za-z]/, /\d/, /[^A-Za-z0-9]/].every((rule) => rule.test(password))
  if (password.length < 8 || password.length > LONGEST || !meets) {
    throw invalid(field, 'Use at least 8 characters with a letter, a number and a symbol')
  }
}

/** The rule for every later one. */
export function requireLongPassword(password: string, field: string) {
  if (password.length < 12 || password.length > LONGEST) {
    throw invalid(field, 'Use at least 12 characters')
  }
}

/** Forgotten and changed passwords. */
export function passwordRoutes({ open, signedIn }: Routes, world: World) {
  const { clock, data, mail, sessions, settings } = world
  const resets: PasswordReset[] = []

  open.post(
    '/auth/password-reset/request',
    { body: z.strictObject({ email: z.string() }) },
    ({ body }) => {
      if (!settings.email) throw new ApiError(503, 'This deployment cannot send e-mail')
      const person = data.personWithEmail(body.email)
      // An unknown address ends in the same empty answer as a known one, so the caller does not
      // learn whether an account exists.
      if (!person) return
      const code = newCode(8, RESET_ALPHABET)
      resets.push({ code, userId: person.id, expiresAt: clock.now() + HOUR })
      mail.send({
        to: person.email,
        subject: `Reset your ${settings.name} password`,
        text: `Enter ${code} to choose a new password. It works for one hour.`,
        code,
      })
    },
  )
  open.post(
    '/auth/password-reset/confirm',
    { body: z.strictObject({ token: z.string(), new_password: z.string() }) },
    ({ body }) => {
      const reset = resets.find(({ code }) => code === body.token)
      // A code still works at the exact moment it expires; it is refused once the clock has passed
      // that time.
      if (!reset || reset.expiresAt < clock.now()) {
        throw new ApiError(400, 'This code is not valid or has expired', { code: 'invalid_code' })
      }
      // Checked before the reset is taken off the list, so a password that is too short leaves the
      // code usable for another try.
      requireLongPassword(body.new_password, 'new_password')
      resets.splice(resets.indexOf(reset), 1)
      data.person(reset.userId).password = body.new_password
      sessions.revokeUser(reset.userId)
    },
  )

  signedIn.post(
    '/auth/me/password',
    { body: z.strictObject({ current_password: z.string(), new_password: z.string() }) },
    ({ body, user }) => {
      // Whoever came by way of a provider has no password yet, and leaves the field empty.
      if ((user.password ?? '') !== body.current_password) {
        throw new ApiError(400, 'The current password is not correct')
      }
      requireLongPassword(body.new_password, 'new_password')
      user.password = body.new_password
    },
  )
}
