import type { AuthResponse } from '@renderer/services/session/authRecords'
import type { ShownDeployment } from './shownDeployment'

/** How the window comes to a deployment and to a session there: by the roster, or on the web by itself. */
export interface Deployments {
  /** Returns a function that ends everything that runs. */
  start(): () => void
  /** Turns to the typed address. Fails when no deployment answers there, and leaves nothing behind. */
  connect(origin: string, signal: AbortSignal): Promise<void>
  /** Opens the form for an address. */
  editAddress(): void
  /** The person waits no longer for a saved session. */
  stopWaiting(): void
  /** Resolves when the session is in force. Returns false when the browser refuses to keep it. */
  signIn(response: AuthResponse, deployment: ShownDeployment): Promise<boolean>
  signOut(deployment: ShownDeployment): Promise<void>
  /** Gets the session another token at once, or ends it when the deployment has. Does not fail. */
  renewSignIn(): Promise<void>

  // The saved deployments of the program
  retrySavedSession(): Promise<void>
  addAnotherDeployment(): void
  cancelAddDeployment(): Promise<void>
  switchSavedDeployment(instanceId: string): Promise<void>
}
