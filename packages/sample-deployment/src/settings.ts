import { z } from 'zod'

/** What a deployment offers. Tests start one with other values, or change them while it runs. */
export const settingsSchema = z.strictObject({
  /** Shown on the sign-in screen and in the switcher. */
  name: z.string(),
  /** An SVG picture, or null for a deployment without a logo of its own. */
  logo: z.string().nullable(),
  /** Whether pages of other origins of this machine may call the API. */
  cors: z.boolean(),
  tokenLifetimeSeconds: z.number().positive(),
  /** An older deployment has no public capability record and answers 404. */
  publicCapability: z.boolean(),
  registration: z.enum(['open', 'invite', 'closed']),
  allowedRegistrationDomains: z.array(z.string()),
  /** Without e-mail there are no verification codes and no password resets. */
  email: z.boolean(),
  googleSignIn: z.boolean(),
  microsoftSignIn: z.boolean(),
  /** Whether it says itself where Google and Microsoft send people back to. */
  managesCallbacks: z.boolean(),
  /** The name of the bot through which people chat from Telegram, or null without one. */
  telegramBot: z.string().nullable(),
  /** What becomes of the stored headers of a tool server when a change names only some of them. */
  toolServerHeaders: z.enum(['replace', 'merge']),
  /** Uploads that go straight to object storage. */
  directUpload: z.boolean(),
  maxUploadBytes: z.number().positive(),
  companyWideSearch: z.boolean(),
  /** "absent" is an older deployment, "dormant" one where roles still decide. */
  accessManagement: z.enum(['active', 'dormant', 'absent']),
  /** How long somebody may look at a change of access before they confirm it. */
  accessDraftSeconds: z.number().positive(),
  /** How long the file of a workflow is checked after somebody has changed it. */
  workflowCheckSeconds: z.number().positive(),
  /** Whether there are workflows at all. */
  workflows: z.boolean(),
  /** Older deployments have no summary of all workflows, and other ways to save and run one. */
  workflowCentre: z.boolean(),
  /** Whether reviewers of a workflow can answer with words of their own. */
  workflowReviews: z.boolean(),
  workflowProtocol: z.union([z.literal(2), z.literal(3)]),
  /**
   * What can be installed from the repository of blueprints: folders of skills, by older deployments also documents.
   * "unseen" is one that cannot show their files, "browsing" one that installs nothing.
   */
  blueprints: z.enum(['skills', 'documents', 'unseen', 'browsing', 'absent']),
  /** Whether the event socket carries agent runs; older deployments have a socket for them alone. */
  runsOnEventSocket: z.boolean(),
  /** Whether a reviewer may approve what agents do. */
  autoReview: z.boolean(),
  /** Whether edits of e-mail drafts are kept; older deployments leave that to the program. */
  keepsEmailDrafts: z.boolean(),
  /** Whether it summarises recorded meetings. */
  recordingSummaries: z.boolean(),
  /** In whose days usage is counted: far from most who try it, so that a wrong day shows. */
  reportTimezone: z.string(),
  reasoningEfforts: z.array(z.string()),
  /** How quickly agents think and write: at 5, five times as quickly as people see it. */
  pace: z.number().positive(),
})
export type Settings = z.output<typeof settingsSchema>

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
  managesCallbacks: false,
  telegramBot: 'northlight_bot',
  toolServerHeaders: 'replace',
  directUpload: true,
  maxUploadBytes: 2 * 1024 ** 3,
  companyWideSearch: true,
  accessManagement: 'active',
  accessDraftSeconds: 600,
  workflowCheckSeconds: 1.5,
  workflows: true,
  workflowCentre: true,
  workflowReviews: true,
  workflowProtocol: 3,
  blueprints: 'skills',
  runsOnEventSocket: true,
  autoReview: true,
  keepsEmailDrafts: true,
  recordingSummaries: true,
  reportTimezone: 'Pacific/Auckland',
  reasoningEfforts: ['none', 'low', 'medium', 'high', 'xhigh'],
  pace: 1,
}
