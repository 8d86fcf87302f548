/*
 * Carries an account from admission to deletion over the shared World data. requireAdmission only
 * checks and throws, while admit writes without checking the policy, so a registration has to call
 * them in that order. openSession gives tokens to an active person, and removeAccount takes
 * somebody out of sessions, people, Spaces and roles.
 */
import { isoTime } from './clock.ts'
import { currentUser, type Person } from './data/people.ts'
import { forbidden } from './http/errors.ts'
import { newId } from './ids.ts'
import type { World } from './world.ts'

export interface Applicant {
  email: string
  password: string | null
  full_name: string | null
  inviteKey: string | undefined
}

/** Refuses whoever may not register, by the deployment's policy and its invitations. */
export function requireAdmission({ data, settings }: World, email: string, inviteKey?: string) {
  if (settings.registration === 'closed') throw forbidden('Registration is closed')
  const domains = settings.allowedRegistrationDomains
  // An empty list lets all domains through. Otherwise an address outside it is refused even with a
  // valid invite, because this test runs first.
  if (domains.length > 0 && !domains.includes(email.split('@')[1] ?? '')) {
    throw forbidden('Registration is not open to this e-mail address')
  }
  if (settings.registration === 'open') return
  const invite = data.invites.find(
    (each) => each.invite_key === inviteKey && each.status === 'pending',
  )
  // A key without a pending invite leaves undefined here, which differs from the email, so it
  // fails just like a key meant for another address.
  if (invite?.invited_email !== email) throw forbidden('This invite key is not valid')
}

/** Makes the account with what everybody has, and uses up the invitation. */
export function admit({ clock, data }: World, applicant: Applicant): Person {
  const { email, password, full_name, inviteKey } = applicant
  const invite = data.invites.find((each) => each.invite_key === inviteKey)
  if (invite) invite.status = 'accepted'
  const person: Person = {
    id: newId(),
    email,
    password,
    full_name,
    role: 'member',
    is_active: true,
    created_at: isoTime(clock.now()),
    timezone: null,
    chat_suggestions_enabled: true,
  }
  data.people.push(person)
  data.knowledge.ensureFolder('~/raw', person)
  data.access.roles.find(({ default_key }) => default_key === 'member')?.members.push(person.id)
  return person
}

/** The answer to every way of signing in. */
export function openSession({ sessions }: World, person: Person) {
  if (!person.is_active) throw forbidden('This account has been deactivated')
  return { tokens: sessions.signIn(person.id), user: currentUser(person) }
}

/** Deletes an account with everything that it could enter. */
export function removeAccount({ data, sessions }: World, person: Person) {
  sessions.revokeUser(person.id)
  // indexOf compares by identity, so the person must be the very object held in people, not a
  // copy.
  data.people.splice(data.people.indexOf(person), 1)
  for (const space of data.knowledge.spaces) {
    space.members = space.members.filter(({ user_id }) => user_id !== person.id)
  }
  for (const role of data.access.roles) {
    role.members = role.members.filter((id) => id !== person.id)
  }
}
