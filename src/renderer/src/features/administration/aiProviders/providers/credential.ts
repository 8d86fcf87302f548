/*
 * Describes the credentials a provider can need and turns a typed draft into the body that is
 * sent. One flat draft holds the fields of all kinds, and `credentialKindOf` picks the kind that
 * decides which of them count. `FIELDS` drives both the rows to show and the check for missing
 * values, so the two cannot disagree. The secret fields are also listed on their own, so that
 * callers can split them from what is kept.
 */
import { exactly, text, type Checked } from '@shared/json/checks'
import type { AiProviderCredential } from '@renderer/services/loomwell/aiProviders/aiProviderRecords'

/**
 * Kept drafts can be checked against this shape, and the draft type is derived from it, so a new
 * field belongs here and in `EMPTY_CREDENTIAL`.
 */
export const isCredentialDraft = exactly({
  apiKey: text,
  azureEndpoint: text,
  apiVersion: text,
  accessKeyId: text,
  secretKey: text,
  region: text,
  roleArn: text,
  externalId: text,
})
export type CredentialDraft = Checked<typeof isCredentialDraft>

export const EMPTY_CREDENTIAL: CredentialDraft = {
  apiKey: '',
  azureEndpoint: '',
  apiVersion: '',
  accessKeyId: '',
  secretKey: '',
  region: '',
  roleArn: '',
  externalId: '',
}

/**
 * A field is required unless `isOptional` is set, because `credentialBody` refuses a draft with a
 * blank required one.
 */
export interface CredentialField {
  name: keyof CredentialDraft
  label: string
  placeholder?: string
  isSecret?: boolean
  isOptional?: boolean
}

const API_KEY: CredentialField = {
  name: 'apiKey',
  label: 'API key',
  placeholder: 'Paste the API key',
  isSecret: true,
}
const REGION: CredentialField = { name: 'region', label: 'AWS region', placeholder: 'us-east-1' }

/** By what the provider wants to know of the deployment. */
const FIELDS = {
  api_key: [API_KEY],
  azure: [
    API_KEY,
    {
      name: 'azureEndpoint',
      label: 'Azure endpoint',
      placeholder: 'https://your-resource.openai.azure.com',
    },
    { name: 'apiVersion', label: 'API version', placeholder: '2024-08-01-preview' },
  ],
  instance_role: [],
  assume_role: [
    {
      name: 'roleArn',
      label: 'Role ARN',
      placeholder: 'arn:aws:iam::123456789012:role/loomwell',
    },
    REGION,
    { name: 'externalId', label: 'External ID (optional)', isOptional: true },
  ],
  static_keys: [
    { name: 'accessKeyId', label: 'Access key ID', placeholder: 'AKIA…', isSecret: true },
    {
      name: 'secretKey',
      label: 'Secret access key',
      placeholder: 'Paste the secret access key',
      isSecret: true,
    },
    REGION,
  ],
} satisfies Record<string, readonly CredentialField[]>
/**
 * Derived from the keys of `FIELDS`, so a new kind there also needs a case in `credentialBody`.
 */
export type CredentialKind = keyof typeof FIELDS

export const credentialFields = (kind: CredentialKind): readonly CredentialField[] => FIELDS[kind]

export const AUTH_METHODS = [
  { value: 'instance_role', label: 'Instance role / credential chain' },
  { value: 'assume_role', label: 'Assume role' },
  { value: 'static_keys', label: 'Static access keys' },
] as const
export type AuthMethod = (typeof AUTH_METHODS)[number]['value']

/** The machine's own role, unless something else is said. */
export const authMethodOf = (method: string | null | undefined): AuthMethod =>
  AUTH_METHODS.find(({ value }) => value === (method ?? 'instance_role'))?.value ?? 'static_keys'

/**
 * The method matters only for adapters other than `api_key` and `azure`: `bedrock` with
 * `assume_role` gives `assume_role`, while `azure` gives `azure` whatever the method is. A missing
 * adapter counts as `api_key`.
 */
export function credentialKindOf(
  adapter: string | null | undefined,
  method: AuthMethod,
): CredentialKind {
  if (!adapter || adapter === 'api_key') return 'api_key'
  return adapter === 'azure' ? 'azure' : method
}

/**
 * Spread over a draft, it blanks the secrets. A new secret field must be added here and in
 * `secretsOf`, or it would be kept with the rest of the draft.
 */
export const NO_SECRETS = { apiKey: '', accessKeyId: '', secretKey: '' }
/** What no message may repeat, and no disk may hold. */
export type CredentialSecrets = typeof NO_SECRETS

export const secretsOf = ({
  apiKey,
  accessKeyId,
  secretKey,
}: CredentialDraft): CredentialSecrets => ({ apiKey, accessKeyId, secretKey })

/** As it is sent; null while something is missing. */
export function credentialBody(
  kind: CredentialKind,
  draft: CredentialDraft,
): AiProviderCredential | null {
  // Spaces alone count as missing. Only the fields of this kind are looked at, so a blank region
  // does not hold up an API key.
  const isMissing = ({ name, isOptional }: CredentialField) => !isOptional && !draft[name].trim()
  if (credentialFields(kind).some(isMissing)) return null
  const api_key = draft.apiKey.trim()
  const aws_region_name = draft.region.trim()
  const external_id = draft.externalId.trim()
  // Each case names its own fields, so values typed for another method before switching stay in
  // the draft but are not sent.
  switch (kind) {
    case 'api_key':
      return { api_key }
    case 'azure':
      return {
        api_key,
        azure_endpoint: draft.azureEndpoint.trim(),
        api_version: draft.apiVersion.trim(),
      }
    case 'instance_role':
      return { auth_method: kind }
    // Spreading an empty string adds nothing, so a blank external ID leaves the property out
    // altogether.
    case 'assume_role':
      return {
        auth_method: kind,
        role_arn: draft.roleArn.trim(),
        aws_region_name,
        ...(external_id && { external_id }),
      }
    case 'static_keys':
      return {
        auth_method: kind,
        aws_access_key_id: draft.accessKeyId.trim(),
        aws_secret_access_key: draft.secretKey.trim(),
        aws_region_name,
      }
  }
}
