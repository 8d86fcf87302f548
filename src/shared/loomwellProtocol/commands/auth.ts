/*
 * Joins the account paths from `authPaths` with the body builders, one entry for each command.
 * Entries marked `isPublic` go out without the user's token, which lets them work before sign-in
 * or after the token has expired. Answers pass through unchanged except where `nothing` drops
 * them.
 */
import * as bodies from '../bodies'
import { authPaths } from '../endpoints'
import { nothing, type CommandCalls } from './call'

/**
 * The profile, chat suggestions and password commands lack `isPublic`, as they act on the
 * signed-in user and need the token. Refresh and logout have the mark although they concern a
 * session: they identify it by the refresh token in the body. Profile and suggestions are both a
 * PATCH of `authPaths.me` and differ only in their builder, so each sends just its own members.
 */
export const authCalls = {
  loomwell_auth_config: { call: `GET ${authPaths.config}`, isPublic: true },
  loomwell_auth_public_capability: { call: `GET ${authPaths.publicCapability}`, isPublic: true },
  loomwell_deployment_capabilities: {
    call: `GET ${authPaths.deploymentCapabilities}`,
    isPublic: true,
  },
  loomwell_auth_password_reset_request: {
    call: `POST ${authPaths.passwordResetRequest}`,
    body: bodies.passwordResetRequestBody,
    isPublic: true,
    result: nothing,
  },
  loomwell_auth_password_reset_confirm: {
    call: `POST ${authPaths.passwordResetConfirm}`,
    body: bodies.passwordResetConfirmBody,
    isPublic: true,
    result: nothing,
  },
  loomwell_auth_login: {
    call: `POST ${authPaths.login}`,
    body: bodies.authLoginBody,
    isPublic: true,
  },
  loomwell_auth_google_url: {
    call: `POST ${authPaths.googleUrl}`,
    body: bodies.googleLoginUrlBody,
    isPublic: true,
  },
  loomwell_auth_google_poll: {
    call: `POST ${authPaths.googlePoll}`,
    body: bodies.googlePollBody,
    isPublic: true,
  },
  loomwell_auth_register: {
    call: `POST ${authPaths.register}`,
    body: bodies.authRegisterBody,
    isPublic: true,
  },
  loomwell_auth_register_verify: {
    call: `POST ${authPaths.registerVerify}`,
    body: bodies.authRegisterVerifyBody,
    isPublic: true,
  },
  loomwell_auth_register_resend: {
    call: `POST ${authPaths.registerResend}`,
    body: bodies.authRegisterResendBody,
    isPublic: true,
  },
  loomwell_auth_register_recover: {
    call: `POST ${authPaths.registerRecover}`,
    body: bodies.authRegisterRecoverBody,
    isPublic: true,
  },
  loomwell_auth_refresh: {
    call: `POST ${authPaths.refresh}`,
    body: bodies.authRefreshBody,
    isPublic: true,
  },
  loomwell_auth_logout: {
    call: `POST ${authPaths.logout}`,
    body: bodies.authRefreshBody,
    isPublic: true,
    result: nothing,
  },
  loomwell_auth_update_current_user: {
    call: `PATCH ${authPaths.me}`,
    body: bodies.authProfilePatchBody,
  },
  loomwell_auth_set_chat_suggestions_enabled: {
    call: `PATCH ${authPaths.me}`,
    body: bodies.authChatSuggestionsBody,
  },
  loomwell_auth_change_password: {
    call: `POST ${authPaths.password}`,
    body: bodies.authPasswordBody,
    result: nothing,
  },
} satisfies CommandCalls
