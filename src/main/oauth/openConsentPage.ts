import type { HostLinks } from '@loomwell/desktop-host'
import { LoomwellClientError } from '../loomwellClient/transport'

/** Shows the page on which the user decides. Its address is nothing that people should read or repeat. */
export async function openConsentPage(links: HostLinks, url: string): Promise<void> {
  try {
    await links.open(url)
  } catch {
    throw new LoomwellClientError('backend_error', 'Your browser could not be opened.')
  }
}
