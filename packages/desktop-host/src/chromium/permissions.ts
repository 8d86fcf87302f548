import type { Protocol } from 'devtools-protocol'
import type { ProtocolSession } from './protocol'

const DESKTOP: Protocol.Browser.PermissionType[] = [
  'clipboardReadWrite',
  'clipboardSanitizedWrite',
  'notifications',
]

/** Without these the browser asks the user before a page may call a server on this machine. */
const LOCAL: Protocol.Browser.PermissionType[] = [
  'localNetworkAccess',
  'localNetwork',
  'loopbackNetwork',
]

/** The program's pages may do what a program may; whatever else they ask for is refused unasked. */
export async function grantPermissions(browser: ProtocolSession, origin: string): Promise<void> {
  try {
    await browser.send('Browser.grantPermissions', {
      origin,
      permissions: [...DESKTOP, ...LOCAL],
    })
  } catch {
    // Older browsers know no such permission and let local calls pass.
    await browser.send('Browser.grantPermissions', { origin, permissions: DESKTOP })
  }
}
