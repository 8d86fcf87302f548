import { isRecord, recordOf } from '@shared/json/records'
import { authPaths } from '@shared/loomwellProtocol'
import type { CommandName } from '@shared/loomwellProtocol/commands'
import type { PublicCapability } from '../session/authRecords'
import { isNotOffered, LoomwellHttpError, type LoomwellTransport } from './transport'
import type { WorkflowProtocol } from './workflows/workspaceApi'

/** Promises nothing, and asks for an invite key, as long as the deployment has not spoken. */
export const defaultPublicCapability: PublicCapability = {
  emailConfigured: false,
  googleSignInEnabled: false,
  microsoftSignInEnabled: false,
  registrationEnabled: true,
  inviteRequired: true,
  discovery: { available: false, supported: false },
}

/** What a deployment offers to people who have not signed in. Never fails. */
export async function readPublicCapability(
  transport: LoomwellTransport,
): Promise<PublicCapability> {
  try {
    return normalizePublicCapability(
      await readUncached(transport, 'loomwell_auth_public_capability', authPaths.publicCapability),
    )
  } catch (failure) {
    return isCanonicalCapabilityUnavailable(failure)
      ? readLegacyGoogleCapability(transport)
      : defaultPublicCapability
  }
}

/** An older deployment tells only about Google, in its sign-in configuration. */
async function readLegacyGoogleCapability(transport: LoomwellTransport): Promise<PublicCapability> {
  try {
    const config = await readUncached(transport, 'loomwell_auth_config', authPaths.config)
    const googleSignInEnabled = isRecord(config) && config.google_sign_in_enabled === true
    return { ...defaultPublicCapability, googleSignInEnabled }
  } catch {
    return defaultPublicCapability // Nothing is known of this deployment.
  }
}

const readUncached = (transport: LoomwellTransport, command: CommandName, path: string) =>
  transport.runCommandOr(command, {}, () =>
    transport.fetchLoomwellJson(path, { cache: 'no-store', isPublic: true }),
  )

function normalizePublicCapability(value: unknown): PublicCapability {
  const answer = recordOf(value)
  const isStated = (name: string) => typeof answer[name] === 'boolean'
  const supported = isStated('email_configured') && isStated('google_sign_in_enabled')
  const isOffered = (name: string) => supported && answer[name] === true
  return {
    emailConfigured: isOffered('email_configured'),
    googleSignInEnabled: isOffered('google_sign_in_enabled'),
    microsoftSignInEnabled: isOffered('microsoft_sign_in_enabled'),
    registrationEnabled: answer.registration_enabled !== false,
    inviteRequired: answer.invite_required !== false,
    ...(isStated('registration_enabled') &&
      isStated('invite_required') && { registrationPolicyAvailable: true }),
    discovery: { available: true, supported },
  }
}

const UNAVAILABLE =
  /unknown backend command|unsupported|not supported|unavailable|network|failed to fetch|fetch failed|timed out|timeout/i

/** Whether the deployment, or the main process, does not know the question. */
function isCanonicalCapabilityUnavailable(failure: unknown): boolean {
  if (failure instanceof LoomwellHttpError) {
    const { code, httpStatus } = failure
    return code === 'unsupported' || httpStatus === 0 || isNotOffered(failure)
  }
  if (failure instanceof SyntaxError) return false
  return failure instanceof Error && UNAVAILABLE.test(failure.message)
}

export interface WorkflowCapabilities {
  /** Whether the deployment has workflows at all. */
  hasWorkflows: boolean
  hasCommandCentre: boolean
  /** Whether runs can ask people for words, and not only for a decision. */
  hasReviews: boolean
  protocol: WorkflowProtocol
}

/** What the deployment says of its workflows; one that does not mention something lacks it. */
export async function readWorkflowCapabilities(
  transport: LoomwellTransport,
  signal: AbortSignal,
): Promise<WorkflowCapabilities> {
  // The main process refuses when it works with another deployment by now.
  const baseUrl = new URL(transport.apiBase).origin
  const answer = await transport.runCommandOr(
    'loomwell_deployment_capabilities',
    { baseUrl },
    () => transport.fetchLoomwellJson(authPaths.deploymentCapabilities, { isPublic: true, signal }),
    signal,
  )
  const { workflows, workflowCommandCentreV2, workflowHumanResponsesV1, workflowTriggersV3 } =
    recordOf(answer)
  return {
    hasWorkflows: workflows === true,
    hasCommandCentre: workflows === true && workflowCommandCentreV2 === true,
    hasReviews: workflowHumanResponsesV1 === true,
    protocol: workflowTriggersV3 === true ? 3 : 2,
  }
}
