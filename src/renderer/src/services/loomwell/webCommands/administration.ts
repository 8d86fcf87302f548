/*
 * Declares how a page carries out three groups of administration commands, each as a commandFamily
 * with a pattern for its names, a text for refusals and its deviations from the defaults. The AI
 * pattern leaves out exactly two names by its lookahead; longer names that merely begin like them
 * still match.
 */
import { recordOf } from '@shared/json/records'
import { commandFamily, type WebRules } from './family'

/**
 * Null and undefined become '', so a field is sent as empty text and not as "undefined".
 */
const textFrom = (value: unknown) => String(value ?? '')

/**
 * Shared by three commands that differ in name only.
 */
const modelChoice: WebRules = {
  body: ({ providerConfigId, model }) => ({
    provider_config_id: textFrom(providerConfigId),
    model: textFrom(model),
  }),
}

/** Providers of AI and the models that the deployment uses. */
export const invokeAiProvidersBrowserCommand = commandFamily({
  names: /^loomwell_admin_ai_(?!default_model_get$|provider_set_default$)/,
  refusal: 'Unsupported AI provider command: ',
  rules: { defaults: { body: {} } },
  differences: {
    loomwell_admin_ai_default_model_set: modelChoice,
    loomwell_admin_ai_image_model_set: modelChoice,
    loomwell_admin_ai_auto_review_set: modelChoice,
    loomwell_admin_ai_provider_auto_review_ack: {
      // A missing value is sent as false.
      body: ({ acknowledged }) => ({ acknowledged: Boolean(acknowledged) }),
    },
  },
})

export const invokeGoogleOAuthBrowserCommand = commandFamily({
  names: /^loomwell_admin_google_oauth_/,
  refusal: 'Unsupported Google OAuth command: ',
  others: {
    /** Google sends people back to the deployment that this page talks to. */
    loomwell_admin_google_oauth_save: (transport, { body }) =>
      transport.fetchLoomwellJson('/admin/google-oauth', {
        method: 'PUT',
        jsonBody: {
          ...recordOf(body),
          redirect_uri: `${transport.apiBase}/integrations/google/callback`,
        },
      }),
  },
})

export const invokeMicrosoftOAuthBrowserCommand = commandFamily({
  names: /^loomwell_admin_microsoft_oauth_/,
  refusal: 'Unsupported Microsoft OAuth command: ',
  rules: { defaults: { body: {} } },
})
