/*
 * Creates accounts, in two steps when the deployment can send e-mail and in one when it cannot.
 * Registering checks the applicant, keeps the data in memory under a challenge token and mails a
 * code; verifying with both admits the person and opens a session. Resending renews the code of a
 * waiting registration, and recovering finds it by e-mail address instead of by token. A
 * registration leaves the list only by being completed, so an expired one stays and can be given a
 * new code.
 */
import { z } from 'zod'
import { admit, openSession, requireAdmission, type Applicant } from '../../accounts.ts'
import { MINUTE } from '../../clock.ts'
import { ApiError, conflict } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { newCode, newSecret } from '../../ids.ts'
import type { World } from '../../world.ts'
import { requireMixedPassword } from './passwords.ts'

const DIGITS = '0123456789'
/**
 * The text of the e-mail states the 15 minutes in words, so the two have to change together.
 */
const CODE_LIFETIME = 15 * MINUTE

/**
 * Holds what was entered until the code is confirmed; no account exists before that.
 */
interface Registration {
  challengeToken: string
  code: string
  expiresAt: number
  applicant: Applicant
}

const newAccount = {
  email: z.email().transform((email) => email.toLowerCase()),
  password: z.string(),
  full_name: z.string().nullable(),
  invite_key: z.string().optional(),
}

/** New accounts; a code sent by e-mail proves the address. */
export function registrationRoutes({ open }: Routes, world: World) {
  const { clock, data, mail, settings } = world
  const registrations: Registration[] = []

  function sendCode(registration: Registration) {
    // Overwrites the code in place and restarts its lifetime, so a code from an earlier e-mail
    // stops working as soon as a new one is sent.
    registration.code = newCode(6, DIGITS)
    registration.expiresAt = clock.now() + CODE_LIFETIME
    mail.send({
      to: registration.applicant.email,
      subject: `Your ${settings.name} verification code`,
      text: `Enter ${registration.code} to finish creating your account. It works for 15 minutes.`,
      code: registration.code,
    })
  }

  function complete(registration: Registration | undefined, code: string) {
    // Takes undefined so that callers can pass on the result of a search. An unknown registration,
    // a wrong code and an expired one are answered alike.
    if (!registration || registration.code !== code || registration.expiresAt < clock.now()) {
      throw new ApiError(400, 'This code is not valid', { code: 'invalid_code' })
    }
    // Removed before the account is made, so the same code cannot admit anyone twice.
    registrations.splice(registrations.indexOf(registration), 1)
    return openSession(world, admit(world, registration.applicant))
  }

  open.post('/auth/register', { body: z.strictObject(newAccount) }, ({ body }) => {
    const { email, password, full_name, invite_key } = body
    // Admission goes first: someone without a needed invite is turned away before the answers
    // below could tell whether the address has an account.
    requireAdmission(world, email, invite_key)
    requireMixedPassword(password, 'password')
    if (data.personWithEmail(email)) throw conflict('An account with this e-mail address exists')
    if (registrations.some(({ applicant }) => applicant.email === email)) {
      throw conflict('A registration for this e-mail address awaits verification')
    }
    const applicant = { email, password, full_name, inviteKey: invite_key }
    // Without e-mail there is no way to deliver a code, so the answer is a session at once and no
    // challenge token.
    if (!settings.email) return openSession(world, admit(world, applicant))
    // The code and expiry are only fillers; sendCode sets both before the token is handed out.
    const registration = { challengeToken: newSecret(), code: '', expiresAt: 0, applicant }
    registrations.push(registration)
    sendCode(registration)
    return { verification_required: true, challenge_token: registration.challengeToken }
  })

  const challenge = { challenge_token: z.string() }
  open.post(
    '/auth/register/verify',
    { body: z.strictObject({ ...challenge, code: z.string() }) },
    ({ body }) =>
      complete(
        registrations.find((each) => each.challengeToken === body.challenge_token),
        body.code,
      ),
  )
  open.post('/auth/register/resend', { body: z.strictObject(challenge) }, ({ body }) => {
    // The answer is the same for an unknown challenge, so that it tells nobody who registered.
    const registration = registrations.find((each) => each.challengeToken === body.challenge_token)
    if (registration) sendCode(registration)
    return { status: 'accepted' }
  })
  open.post(
    '/auth/register/recover',
    { body: z.strictObject({ ...newAccount, code: z.string() }) },
    ({ body }) => {
      requireMixedPassword(body.password, 'password')
      const registration = registrations.find(({ applicant }) => applicant.email === body.email)
      const { password, full_name } = body
      // The new password and name are taken over only with the right code, since knowing the
      // address alone must not change what the applicant entered. The invite key in the body is
      // not used: the applicant keeps the one given at registration.
      if (registration?.code === body.code) {
        Object.assign(registration.applicant, { password, full_name })
      }
      return complete(registration, body.code)
    },
  )
}
