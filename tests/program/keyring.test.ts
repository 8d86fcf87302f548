import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createSampleDeployment } from '@loomwell/sample-deployment'
import { it, vi } from 'vitest'
import { lockKeyring, openSession } from '../support/desktopSession'
import { signIn } from '../support/signIn'
import { createUser } from './runProgram'

it('says that the keyring is locked, and can end while it asks for the password', async () => {
  const home = mkdtempSync(join(tmpdir(), 'keyring-'))
  const session = await openSession(home)
  const { HOME, DBUS_SESSION_BUS_ADDRESS } = session.env
  vi.stubEnv('HOME', HOME)
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', DBUS_SESSION_BUS_ADDRESS)
  const deployment = await createSampleDeployment()
  const user = await createUser()
  try {
    const first = await user.run(`--deployment=${deployment.origin}`)
    await signIn(first.page)
    await first.quit()

    await lockKeyring(DBUS_SESSION_BUS_ADDRESS)
    const second = await user.run()
    await second.page.getByText('Your keyring is locked').waitFor()
    await second.quit()
  } finally {
    await user.close()
    await deployment.close()
    await session.end()
    vi.unstubAllEnvs()
    rmSync(home, { recursive: true, force: true })
  }
})
