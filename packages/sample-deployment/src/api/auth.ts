/*
 * Signs people in and out, registers them, resets passwords and changes their own profile. Where
 * the deployment sends e-mail, registering only stores a pending entry and mails a code; verify or
 * recover then turns the entry into an account through complete. Without e-mail the account is
 * admitted at once. Password resets likewise wait in a list until their code is confirmed. Both
 * lists live in memory, and successful sign-ins and registrations end in session, which issues
 * tokens for the person.
 */
import { z } from 'zod'
import { admit, requireAdmission, type Applicant } from '../admission.ts'
import { HOUR, MINUTE } from '../clock.ts'
import { currentUser, type Person } from '../data/people.ts'
import { ApiError, conflict, forbidden, invalid } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { newCode, newSecret } from '../ids.ts'
import type { World } from '../world.ts'

const DIGITS = '0123456789'
/** Without the letters that people take for digits. */
const RESET_ALPHABET = '0123456789ABCDEFGHJKLMNPQRSTUVWXYZ'
/**
 * The text of the mail in sendCode states this time in words, so both have to change together.
 */
const CODE_LIFETIME = 15 * MINUTE

/**
 * An account that waits for its code. The token stays the same throughout, while sendCode replaces
 * the code and the expiry with each mail.
 */
interface Registration {
  challengeToken: string
  code: string
  expiresAt: number
  applicant: Applicant
}

/**
 * Only the user's id is kept, so the person is looked up again when the code is confirmed.
 */
interface PasswordReset {
  code: string
  userId: string
  expiresAt: number
}

/**
 * Shared by register and recover. The address is put in lower case while parsing, so handlers can
 * compare it with a stored applicant's address directly.
 */
const newAccount = {
  email: z.email().transform((email) => email.toLowerCase()),
  password: z.string(),
  full_name: z.string().nullable(),
  invite_key: z.string().optional(),
}

/**
 * Each pattern must match somewhere, and the length must be 8 to 256. abcd1234 fails for want of a
 * symbol and abc-1234 passes. Anything outside A to Z, a to z and 0 to 9 counts as a symbol,
 * including a space or an accented letter.
 */
function requireGoodPassword(password: string, field: string) {
  const meets = [/[A-Za-z]/, /\d/, /[^A-Za-z0-9]/].every((rule) => rule.test(password))
  if (password.length < 8 || password.length > 256 || !meets) {
    throw invalid(field, 'Use at least 8 characters with a letter, a number and a symbol')
  }
}

function requireTimezone(timezone: string) {
  try {
    // The formatter is built only for its side effect: the constructor throws a RangeError for a
    // zone it does not know.
    new Intl.DateTimeFormat('en', { timeZone: timezone })
  } catch {
    throw invalid('timezone', 'Unknown time zone')
  }
}

export function authRoutes({ open, signedIn }: Routes, world: World) {
  const { clock, data, mail, sessions, settings } = world
  const registrations: Registration[] = []
  const resets: PasswordReset[] = []

  // Login and password reset take the address as typed, so it is trimmed and lowered here. The
  // match relies on people being stored with lower-case addresses.
  const personWith = (email: string) =>
    data.people.find((person) => person.email === email.trim().toLowerCase())
  const session = (person: Person) => ({
    tokens: sessions.signIn(person.id),
    user: currentUser(person),
  })

  // Gives a pending registration a fresh code and restarts its time, then mails it. The entry is
  // changed in place, so a resend makes the earlier code useless.
  function sendCode(registration: Registration) {
    registration.code = newCode(6, DIGITS)
    registration.expiresAt = clock.now() + CODE_LIFETIME
    mail.send({
      to: registration.applicant.email,
      subject: `Your ${settings.name} verification code`,
      text: `Enter ${registration.code} to finish creating your account. It works for 15 minutes.`,
      code: registration.code,
    })
  }

  // Turns a pending registration into an account and signs the person in. A missing entry, a wrong
  // code and an expired one give the same error. A code still works at the exact moment of
  // expiresAt and fails just after it.
  function complete(registration: Registration | undefined, code: string) {
    if (!registration || registration.code !== code || registration.expiresAt < clock.now()) {
      throw new ApiError(400, 'This code is not valid', { code: 'invalid_code' })
    }
    // The entry leaves the list before the account is admitted, so its code works once. Callers
    // must pass an entry taken from this list, or indexOf gives -1 and splice removes the last
    // one.
    registrations.splice(registrations.indexOf(registration), 1)
    return session(admit(world, registration.applicant))
  }

  open.get('/auth/config', {}, () => ({
    allowed_registration_domains: settings.allowedRegistrationDomains,
    knowledge_events_enabled: true,
    public_spaces_enabled: true,
    registration_enabled: settings.registration !== 'closed',
    google_sign_in_enabled: settings.googleSignIn,
    direct_upload_enabled: settings.directUpload,
    email_drafts_v2_enabled: true,
    max_upload_bytes: settings.maxUploadBytes,
  }))

  const credentials = z.strictObject({ email: z.string(), password: z.string() })
  open.post('/auth/login', { body: credentials }, ({ body }) => {
    const person = personWith(body.email)
    // An unknown address and a wrong password get the same answer. Deactivation is checked
    // afterwards, so it is told only to someone who gave the right password.
    if (!person || person.password !== body.password) {
      throw new ApiError(401, 'Incorrect email or password')
    }
    if (!person.is_active) throw forbidden('This account has been deactivated')
    return session(person)
  })

  const refreshToken = z.strictObject({ refresh_token: z.string() })
  open.post('/auth/refresh', { body: refreshToken }, ({ body }) => {
    const { userId, tokens } = sessions.refresh(body.refresh_token)
    // The person is read afresh by id, so a refresh also brings the client up to date with profile
    // changes.
    return { tokens, user: currentUser(data.person(userId)) }
  })
  open.post('/auth/logout', { body: refreshToken }, ({ body }) =>
    sessions.signOut(body.refresh_token),
  )

  open.post('/auth/register', { body: z.strictObject(newAccount) }, ({ body }) => {
    const { email, password, full_name, invite_key } = body
    // Admission is checked first, so someone who may not register learns that before anything
    // about their password or address.
    requireAdmission(world, email, invite_key)
    requireGoodPassword(password, 'password')
    if (personWith(email)) throw conflict('An account with this e-mail address exists')
    if (registrations.some(({ applicant }) => applicant.email === email)) {
      throw conflict('A registration for this e-mail address awaits verification')
    }
    const applicant = { email, password, full_name, inviteKey: invite_key }
    // A deployment without e-mail has no way to deliver a code, so the account is made and signed
    // in directly.
    if (!settings.email) return session(admit(world, applicant))
    const registration = { challengeToken: newSecret(), code: '', expiresAt: 0, applicant }
    registrations.push(registration)
    // This sets the code and its expiry on the entry already in the list, before the client
    // receives the token.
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
    // Only the code and the expiry change, so the client goes on using the challenge token it has.
    if (registration) sendCode(registration)
    return { status: 'accepted' }
  })
  open.post(
    '/auth/register/recover',
    { body: z.strictObject({ ...newAccount, code: z.string() }) },
    ({ body }) => {
      requireGoodPassword(body.password, 'password')
      // Recovery finds the entry by address and so needs no challenge token. A matching code lets
      // the person replace the password and name given earlier, which must happen before complete
      // admits the applicant.
      const registration = registrations.find(({ applicant }) => applicant.email === body.email)
      const { password, full_name } = body
      // Without an entry the left side is undefined and equals no string, so nothing is written
      // and complete reports the invalid code.
      if (registration?.code === body.code) {
        Object.assign(registration.applicant, { password, full_name })
      }
      return complete(registration, body.code)
    },
  )

  open.post(
    '/auth/password-reset/request',
    { body: z.strictObject({ email: z.string() }) },
    ({ body }) => {
      // This is checked before the address, so the answer says nothing about whether an account
      // exists.
      if (!settings.email) throw new ApiError(503, 'This deployment cannot send e-mail')
      const person = personWith(body.email)
      // An unknown address ends like a known one, with an empty answer, but without a code or a
      // mail.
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
      if (!reset || reset.expiresAt < clock.now()) {
        throw new ApiError(400, 'This code is not valid or has expired', { code: 'invalid_code' })
      }
      // The password is judged before the code is removed, so a person whose choice is refused can
      // try again with the same code.
      requireGoodPassword(body.new_password, 'new_password')
      resets.splice(resets.indexOf(reset), 1)
      data.person(reset.userId).password = body.new_password
      // Existing sessions are revoked once the new password is set, so the person signs in again
      // with it.
      sessions.revokeUser(reset.userId)
    },
  )

  const profile = z.strictObject({
    full_name: z.string().nullable(),
    timezone: z.string().nullable(),
  })
  const suggestions = z.strictObject({ chat_suggestions_enabled: z.boolean() })
  // Both shapes are strict, so a body holds either name and time zone together or the suggestions
  // switch, never a mix, and Object.assign can write no other field. A null time zone skips the
  // check and clears the stored one.
  signedIn.patch('/auth/me', { body: z.union([profile, suggestions]) }, ({ body, user }) => {
    if ('timezone' in body && body.timezone) requireTimezone(body.timezone)
    return currentUser(Object.assign(user, body))
  })
  signedIn.post(
    '/auth/me/password',
    { body: z.strictObject({ current_password: z.string(), new_password: z.string() }) },
    ({ body, user }) => {
      // The current password is compared first, so a wrong one is reported before any complaint
      // about the new one.
      if (user.password !== body.current_password) {
        throw new ApiError(400, 'The current password is not correct')
      }
      requireGoodPassword(body.new_password, 'new_password')
      user.password = body.new_password
    },
  )
}
