import { providedValue } from '@renderer/kit/lib/providedValue'
import type { AuthSessionController, MicrosoftSignIn } from './authSessionTypes'

export type Auth = AuthSessionController & MicrosoftSignIn

/** Who is signed in to which deployment, and the forms before that. */
export const [AuthProvider, useAuth] = providedValue<Auth>('the sign-in')
