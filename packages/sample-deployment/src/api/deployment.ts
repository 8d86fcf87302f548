/*
 * Answers questions about the deployment without a sign-in, deriving each answer from settings at
 * the time of the request.
 */
import { notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import type { World } from '../world.ts'

export const LOGO_PATH = '/branding/logo.svg'

/** What anyone may know of a deployment before they sign in. */
export function deploymentRoutes({ open }: Routes, { settings }: World) {
  open.get('/health', {}, () => ({ status: 'ok' }))
  // The logo is given as a path, or as null when the settings have none.
  open.get('/deployment', {}, () => ({
    display_name: settings.name,
    logo_url: settings.logo ? LOGO_PATH : null,
  }))
  open.get('/deployment/capabilities', {}, () => ({
    workflows: settings.workflows,
    workflowCommandCentreV2: settings.workflowCentre,
    workflowHumanResponsesV1: settings.workflowReviews,
    workflowTriggersV3: settings.workflowProtocol === 3,
  }))
  open.get('/public/capability', {}, () => {
    // When the capability is switched off, the route answers as if it did not exist. Otherwise
    // registration 'invite' makes both registration_enabled and invite_required true, and 'closed'
    // makes both false.
    if (!settings.publicCapability) throw notFound()
    return {
      email_configured: settings.email,
      google_sign_in_enabled: settings.googleSignIn,
      microsoft_sign_in_enabled: settings.microsoftSignIn,
      registration_enabled: settings.registration !== 'closed',
      invite_required: settings.registration === 'invite',
    }
  })
}
