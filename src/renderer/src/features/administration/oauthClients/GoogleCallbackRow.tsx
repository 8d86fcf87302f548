/*
 * Fills the callback row for Google: the address is worked out from the setup by the OAuth setup
 * client, and the hint says where it belongs.
 */
import { createOAuthSetupClient } from '@renderer/services/loomwell/oauthSetup/oauthSetupClient'
import { useClient } from '../useClient'
import { CallbackRow } from './CallbackRow'
import type { GoogleClientProps } from './clientProps'

export const GoogleCallbackRow = ({ setup }: Pick<GoogleClientProps, 'setup'>) => (
  <CallbackRow
    label="Google callback URL"
    value={useClient(createOAuthSetupClient).googleCallbackOf(setup)}
    hint="Add this callback URL to the Google Cloud OAuth client under Authorized redirect URIs."
  />
)
