import { flag, having, nullable, text, type Checked } from '@shared/json/checks'

export type WorkspaceRole = 'member' | 'admin' | 'super_admin'

export const isAdminUser = having(
  { id: text, email: text, role: text, is_active: flag },
  {
    full_name: nullable(text),
    /** Whether the person who asks may change this account. */
    can_manage: flag,
    joined_at: nullable(text),
    last_active_at: nullable(text),
    invited_by: nullable(text),
  },
)
export type AdminUser = Checked<typeof isAdminUser>

export const isAdminInvite = having(
  {
    id: text,
    invited_email: text,
    /** "pending" as long as it can be used. */
    status: text,
  },
  {
    /** What a new person enters. */
    invite_key: nullable(text),
    expires_at: nullable(text),
    created_by: nullable(text),
    /** "sent", "pending", "failed", "uncertain", or "manual" like one that says nothing. */
    email_delivery_status: nullable(text),
    email_can_retry: flag,
    email_requires_duplicate_acknowledgement: flag,
  },
)
export type AdminInvite = Checked<typeof isAdminInvite>

export const isEmailProvider = having(
  { configured: flag },
  {
    provider: nullable(text),
    sender_name: nullable(text),
    from_address: nullable(text),
    has_api_key: flag,
    /** Only where sending can be switched on and off. */
    enabled: nullable(flag),
    /** "valid", "invalid", or anything else while it is not verified. */
    status: nullable(text),
    last_validated_at: nullable(text),
    last_validation_error: nullable(text),
  },
)
/** Who sends the deployment's invitations. The key itself is never shown. */
export type EmailProvider = Checked<typeof isEmailProvider>

export interface EmailProviderSetup {
  provider: string
  senderName: string
  fromAddress: string
  /** Blank keeps the stored one. */
  apiKey?: string
}
