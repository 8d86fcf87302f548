/*
 * Asks a deployment what it offers and turns the answer into a complete configuration. Members
 * that are absent or of the wrong type take a default, and an empty record read the same way
 * yields the configuration used before any answer.
 */
import { type JsonRecord, recordOf } from '@shared/json/records'
import { MAX_UPLOAD_BYTES } from '@shared/uploadLimits'
import type { AuthRuntimeConfig } from '../../session/authRecords'
import { askOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'

export const readAuthRuntimeConfig = async (
  transport: LoomwellTransport,
): Promise<AuthRuntimeConfig> =>
  normalizeAuthRuntimeConfig(await askOf(transport)('loomwell_auth_config', {}))

/** Reads each member in its own spelling or in that of the wire. */
function normalizeAuthRuntimeConfig(value: unknown): AuthRuntimeConfig {
  const config = recordOf(value)
  // A text such as "false" or a 0 is no boolean, so it gives the default.
  const flag = (name: string, otherwise: boolean) => {
    const found = member(config, name)
    return typeof found === 'boolean' ? found : otherwise
  }
  const maxUploadBytes = member(config, 'maxUploadBytes')
  return {
    allowedRegistrationDomains: normalizeAllowedRegistrationDomains(
      member(config, 'allowedRegistrationDomains'),
    ),
    knowledgeEventsEnabled: flag('knowledgeEventsEnabled', false),
    publicSpacesEnabled: flag('publicSpacesEnabled', false),
    registrationEnabled: flag('registrationEnabled', true),
    googleSignInEnabled: flag('googleSignInEnabled', false),
    directUploadEnabled: flag('directUploadEnabled', false),
    emailDraftsV2Enabled: flag('emailDraftsV2Enabled', false),
    maxUploadBytes: typeof maxUploadBytes === 'number' ? maxUploadBytes : MAX_UPLOAD_BYTES,
  }
}

/**
 * Looks for `maxUploadBytes`, then for `max_upload_bytes`. A null moves on to the second spelling,
 * but false and 0 are kept. Has to be defined before defaultAuthRuntimeConfig, which needs it
 * while the module loads.
 */
const member = (config: JsonRecord, name: string): unknown =>
  config[name] ?? config[name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)]

/**
 * `[' Example.com', 'example.com', '']` becomes `['example.com']`; anything but an array gives an
 * empty list.
 */
function normalizeAllowedRegistrationDomains(domains: unknown): string[] {
  const texts = Array.isArray(domains) ? domains.map((domain) => String(domain)) : []
  return [...new Set(texts.map((domain) => domain.trim().toLowerCase()).filter(Boolean))]
}

/** What holds for a deployment that has not said anything yet. */
export const defaultAuthRuntimeConfig = normalizeAuthRuntimeConfig({})
