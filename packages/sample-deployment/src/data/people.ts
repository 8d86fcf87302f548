export type WorkspaceRole = 'member' | 'admin' | 'super_admin'

export interface Person {
  id: string
  email: string
  /** Null for whoever has only signed in at a provider. */
  password: string | null
  full_name: string | null
  role: WorkspaceRole
  is_active: boolean
  created_at: string
  /** What the person chose; null follows the deployment. */
  timezone: string | null
  chat_suggestions_enabled: boolean
}

export const DEPLOYMENT_TIMEZONE = 'Europe/Lisbon'

/** A person as the API shows them to themselves. */
export const currentUser = ({ password: _password, ...person }: Person) => ({
  ...person,
  effective_timezone: person.timezone ?? DEPLOYMENT_TIMEZONE,
})
