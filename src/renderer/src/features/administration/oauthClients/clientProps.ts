/*
 * Gives the Google and Microsoft panels one shape for their parts: the setup to show, the actions
 * to replace or refresh it, and a way to tell the person something.
 */
import type { Notice } from '@renderer/kit/settings/SettingsNotice'
import type {
  GoogleOAuthSetup,
  MicrosoftOAuthSetup,
} from '@renderer/services/loomwell/oauthSetup/oauthSetupClient'
import type { ResourceActions } from '@renderer/services/reading/useResource'

/** What every part of a client's panel works with. */
interface ClientProps<Setup> {
  setup: Setup
  stored: ResourceActions<Setup>
  tell(notice: Notice | null): void
}
export type GoogleClientProps = ClientProps<GoogleOAuthSetup>
export type MicrosoftClientProps = ClientProps<MicrosoftOAuthSetup>
