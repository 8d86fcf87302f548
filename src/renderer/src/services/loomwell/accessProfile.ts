/** What the signed-in person may do on the deployment. */
export interface AccessProfile {
  /** "active" when access management is in force for this person. */
  phase: string
  /** Rises with every change of anybody's access. */
  revision: number
  capabilities: readonly string[]
  /** May open the administration of roles and spaces. */
  administration_entry: boolean
}

/** "legacy": a deployment without access management, where the person's role decides. */
export type AccessProfileState =
  | { kind: 'loading' }
  | { kind: 'active' | 'dormant'; profile: AccessProfile }
  | { kind: 'legacy' }
  | { kind: 'unavailable'; error: unknown }
