import { DAY, isoTime } from '../clock.ts'
import { stableId } from '../ids.ts'

export type WorkspaceRole = 'member' | 'admin' | 'super_admin'

export interface Person {
  id: string
  email: string
  password: string
  full_name: string | null
  role: WorkspaceRole
  is_active: boolean
  created_at: string
  /** What the person chose; null follows the deployment. */
  timezone: string | null
  chat_suggestions_enabled: boolean
}

export const SAMPLE_PASSWORD = 'northlight-2026'
export const DEPLOYMENT_TIMEZONE = 'Europe/Lisbon'

/** A person as the API shows them to themselves. */
export const currentUser = ({ password: _password, ...person }: Person) => ({
  ...person,
  effective_timezone: person.timezone ?? DEPLOYMENT_TIMEZONE,
})

export function samplePeople(now: number): Person[] {
  const person = (
    name: string,
    fullName: string,
    role: WorkspaceRole,
    joinedDaysAgo: number,
  ): Person => ({
    id: stableId(`person ${name}`),
    email: `${name}@northlight.example`,
    password: SAMPLE_PASSWORD,
    full_name: fullName,
    role,
    is_active: true,
    created_at: isoTime(now - joinedDaysAgo * DAY),
    timezone: null,
    chat_suggestions_enabled: true,
  })
  return [
    person('maria', 'Maria Lindqvist', 'member', 640),
    person('ines', 'Ines Carvalho', 'member', 511),
    person('tomas', 'Tomás Rey', 'member', 388),
    person('admin', 'Jonas Weber', 'super_admin', 702),
  ]
}
