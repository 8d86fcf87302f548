/** What a deployment offers. Tests start one with other values, or change them while it runs. */
export interface Settings {
  /** Shown on the sign-in screen and in the switcher. */
  name: string
  /** An SVG picture, or null for a deployment without a logo of its own. */
  logo: string | null
  /** Whether pages of other origins may call the API. */
  cors: boolean
  tokenLifetimeSeconds: number
  /** An older deployment has no public capability record and answers 404. */
  publicCapability: boolean
  registration: 'open' | 'invite' | 'closed'
  allowedRegistrationDomains: string[]
  /** Without e-mail there are no verification codes and no password resets. */
  email: boolean
  googleSignIn: boolean
  microsoftSignIn: boolean
  /** Uploads that go straight to object storage. */
  directUpload: boolean
  maxUploadBytes: number
  companyWideSearch: boolean
  /** "absent" is an older deployment, "dormant" one where roles still decide. */
  accessManagement: 'active' | 'dormant' | 'absent'
  workflowProtocol: 2 | 3
  /** Whether the event socket carries agent runs; older deployments have a socket for them alone. */
  runsOnEventSocket: boolean
  /** Whether a reviewer may approve what agents do. */
  autoReview: boolean
  reasoningEfforts: string[]
}

export const defaultSettings: Settings = {
  name: 'Northlight',
  logo: null,
  cors: true,
  tokenLifetimeSeconds: 3600,
  publicCapability: true,
  registration: 'open',
  allowedRegistrationDomains: [],
  email: true,
  googleSignIn: true,
  microsoftSignIn: true,
  directUpload: true,
  maxUploadBytes: 2 * 1024 ** 3,
  companyWideSearch: true,
  accessManagement: 'active',
  workflowProtocol: 3,
  runsOnEventSocket: true,
  autoReview: true,
  reasoningEfforts: ['none', 'low', 'medium', 'high', 'xhigh'],
}
