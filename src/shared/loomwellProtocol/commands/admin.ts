/*
 * Describes the administrators' commands as data: each entry names a method and a path under
 * /admin, and where needed how the arguments become a query or a body. `commandRequest` fills the
 * braces from the arguments of the same name, so renaming a placeholder changes what callers must
 * pass. An entry without `result` hands on the deployment's answer, while the DELETE entries
 * answer undefined through `nothing`. `satisfies` checks every entry against `CommandCall` and
 * still keeps the exact command names in the type.
 */
import { textOf, type JsonRecord } from '../../json/records'
import { formQuery } from '../queries'
import { nothing, nonEmptyText, type CommandCalls } from './call'

/**
 * Hands on the `body` argument as the caller built it, without renaming members, so it must
 * already have the names the deployment expects. Identifiers for the path are read beside it, not
 * from inside it. When it is missing or null, the request has no body.
 */
const body = (args: JsonRecord) => args.body
/**
 * The same for commands whose callers pass the record as `payload`; a `body` argument is ignored
 * there.
 */
const payload = (args: JsonRecord) => args.payload
/**
 * Shared by the default model, the image model and the automatic review. An undefined member drops
 * out of the JSON, but a null one is sent as null.
 */
const modelChoice = ({ providerConfigId, model }: JsonRecord) => ({
  provider_config_id: providerConfigId,
  model,
})

/** What administrators set for the whole deployment. */
export const adminCalls = {
  loomwell_admin_token_usage: {
    call: 'GET /admin/token-usage',
    // An empty user id becomes undefined instead of an empty filter; the other three go through
    // `textOf` alone, which does not turn an empty text into undefined here.
    query: ({ period, userId, sortBy, sortOrder }) =>
      formQuery({
        period: textOf(period),
        user_id: nonEmptyText(userId),
        sort_by: textOf(sortBy),
        sort_order: textOf(sortOrder),
      }),
  },
  loomwell_admin_search_providers: { call: 'GET /admin/search-providers' },
  loomwell_admin_image_providers: { call: 'GET /admin/image-providers' },

  // Models
  loomwell_admin_ai_default_model_get: { call: 'GET /admin/ai-default-model' },
  loomwell_admin_ai_default_model_set: {
    call: 'PATCH /admin/ai-default-model',
    body: modelChoice,
  },
  loomwell_admin_ai_image_model_get: { call: 'GET /admin/ai-image-model' },
  loomwell_admin_ai_image_model_set: { call: 'PATCH /admin/ai-image-model', body: modelChoice },
  loomwell_admin_ai_image_model_clear: { call: 'DELETE /admin/ai-image-model', result: nothing },
  loomwell_admin_ai_auto_review_get: { call: 'GET /admin/ai-auto-review' },
  loomwell_admin_ai_auto_review_set: {
    call: 'PATCH /admin/ai-auto-review',
    // The type check keeps false apart from missing: `veskEnabled: false` is sent as false,
    // whereas undefined, null or 'true' leave the member out of the PATCH.
    body: (args) => ({
      ...modelChoice(args),
      vesk_enabled: typeof args.veskEnabled === 'boolean' ? args.veskEnabled : undefined,
    }),
  },

  // Providers
  loomwell_admin_ai_provider_preset_list: { call: 'GET /admin/ai-provider-presets' },
  loomwell_admin_ai_provider_list: { call: 'GET /admin/ai-providers' },
  loomwell_admin_ai_provider_create: { call: 'POST /admin/ai-providers', body },
  loomwell_admin_ai_provider_update: { call: 'PATCH /admin/ai-providers/{id}', body },
  loomwell_admin_ai_provider_delete: { call: 'DELETE /admin/ai-providers/{id}', result: nothing },
  loomwell_admin_ai_provider_set_credential: {
    call: 'POST /admin/ai-providers/{id}/credential',
    body,
  },
  loomwell_admin_ai_provider_set_default: { call: 'POST /admin/ai-providers/{id}/default' },
  loomwell_admin_ai_provider_auto_review_ack: {
    call: 'PATCH /admin/ai-providers/{id}/auto-review-ack',
    // Picks out the one member, so that the `id` meant for the path does not end up in the body as
    // well.
    body: ({ acknowledged }) => ({ acknowledged }),
  },
  loomwell_admin_ai_provider_model_create: {
    call: 'POST /admin/ai-providers/{providerId}/models',
    body,
  },
  loomwell_admin_ai_provider_model_set_default: {
    call: 'PUT /admin/ai-providers/{providerId}/models/{modelRowId}/default',
  },
  loomwell_admin_ai_provider_model_delete: {
    call: 'DELETE /admin/ai-providers/{providerId}/models/{modelRowId}',
    result: nothing,
  },

  // OAuth clients
  loomwell_admin_google_oauth_get: { call: 'GET /admin/google-oauth' },
  loomwell_admin_google_oauth_save: { call: 'PUT /admin/google-oauth', body },
  loomwell_admin_google_oauth_clear: { call: 'DELETE /admin/google-oauth', result: nothing },
  loomwell_admin_microsoft_oauth_get: { call: 'GET /admin/microsoft-oauth' },
  loomwell_admin_microsoft_oauth_save: { call: 'PUT /admin/microsoft-oauth', body },
  loomwell_admin_microsoft_oauth_clear: {
    call: 'DELETE /admin/microsoft-oauth',
    result: nothing,
  },

  // Workspace applications
  loomwell_admin_app_list: { call: 'GET /admin/apps' },
  loomwell_admin_app_upsert: { call: 'POST /admin/apps', body: payload },
  loomwell_admin_app_set_key: { call: 'POST /admin/apps/{appKey}/key', body: payload },
  loomwell_admin_app_delete: { call: 'DELETE /admin/apps/{appKey}', result: nothing },
  loomwell_admin_app_usage: { call: 'GET /admin/apps/{appKey}/usage' },
  loomwell_admin_app_oauth_url: {
    call: 'POST /admin/apps/{appKey}/oauth/url',
    // The application comes from `appKey` in the path. The exchange below has no such placeholder,
    // so whatever it needs must be inside its `body` argument.
    body: ({ redirectUri }) => ({ redirect_uri: redirectUri }),
  },
  loomwell_admin_app_oauth_exchange: { call: 'POST /admin/apps/oauth/exchange', body },
} satisfies CommandCalls
