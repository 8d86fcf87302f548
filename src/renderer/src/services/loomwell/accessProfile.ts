import { filledText, flag, having, listOf, wholeNumber, type Checked } from '@shared/json/checks'
import { InvalidAnswerError } from './invalidAnswer'
import { LoomwellHttpError, type LoomwellTransport } from './transport'

const isAccessProfile = having({
  /** "active" when access management is in force for this person. */
  phase: filledText,
  /** Rises with every change of anybody's access. */
  revision: wholeNumber(),
  capabilities: listOf(filledText),
  /** May open the administration of roles and spaces. */
  administration_entry: flag,
})

/** What the signed-in person may do on the deployment. */
export type AccessProfile = Checked<typeof isAccessProfile>

/** "legacy": a deployment without access management, where the person's role decides. */
export type AccessProfileState =
  | { kind: 'loading' }
  | { kind: 'active' | 'dormant'; profile: AccessProfile }
  | { kind: 'legacy' }
  | { kind: 'unavailable'; error: unknown }

export async function readAccessProfile(
  transport: LoomwellTransport,
  signal: AbortSignal,
): Promise<AccessProfileState> {
  try {
    const options = { cache: 'no-store', signal } as const
    const profile = await transport.fetchLoomwellJson('/access/profile', options)
    if (!isAccessProfile(profile)) throw new InvalidAnswerError('The access profile is incomplete.')
    return { kind: profile.phase === 'active' ? 'active' : 'dormant', profile }
  } catch (error) {
    const isLegacy = error instanceof LoomwellHttpError && error.httpStatus === 404
    return isLegacy ? { kind: 'legacy' } : { kind: 'unavailable', error }
  }
}
