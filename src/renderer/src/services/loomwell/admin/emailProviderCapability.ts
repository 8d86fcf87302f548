import { isNotFound } from '../transport'
import type { EmailProvider } from './adminRecords'

/** What a deployment can do about sending invitations. */
export type EmailProviderCapability =
  | { kind: 'loading' }
  | { kind: 'current'; setup: EmailProvider }
  /** An older deployment, which cannot switch sending off. */
  | { kind: 'legacy'; setup: EmailProvider }
  | { kind: 'unsupported'; httpStatus: 404 }
  | { kind: 'unavailable'; error: unknown }

export const emailProviderCapabilityFromSetup = (
  setup: EmailProvider,
): EmailProviderCapability => ({
  kind: Object.hasOwn(setup, 'enabled') ? 'current' : 'legacy',
  setup,
})

export const emailProviderCapabilityFromError = (error: unknown): EmailProviderCapability =>
  isNotFound(error) ? { kind: 'unsupported', httpStatus: 404 } : { kind: 'unavailable', error }

export const isEmailProviderCapabilityReady = ({ kind }: EmailProviderCapability): boolean =>
  kind !== 'loading' && kind !== 'unavailable'

/** Deployments that are known to be older refuse the key of an invitation. */
export const shouldIncludeInviteIdempotencyKey = ({ kind }: EmailProviderCapability): boolean =>
  kind !== 'legacy' && kind !== 'unsupported'
