import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { createClient, defineInterface } from 'dbus-native'
import { expect, it, vi } from 'vitest'
import { openSession } from '../support/desktopSession'
import { eventually } from '../support/eventually'
import { createUser } from './runProgram'

/** The browser would show its own within this time. */
const BROWSER_ICON_MS = 1500

it('stands in the panel once, whichever windows are open', async () => {
  const home = mkdtempSync(join(tmpdir(), 'tray-'))
  const session = await openSession(home)
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', session.env.DBUS_SESSION_BUS_ADDRESS)
  const registered: string[] = []
  const bus = createClient({ busAddress: session.env.DBUS_SESSION_BUS_ADDRESS })
  const panel = defineInterface({
    name: 'org.kde.StatusNotifierWatcher',
    methods: {
      RegisterStatusNotifierItem: {
        in: { name: 's' },
        handler: ({ name }) => void registered.push(name),
      },
    },
    properties: {
      IsStatusNotifierHostRegistered: { type: 'b', access: 'read', value: true },
      ProtocolVersion: { type: 'i', access: 'read', value: 0 },
    },
  })
  await bus.export('/StatusNotifierWatcher', panel)
  await bus.ownName('org.kde.StatusNotifierWatcher')

  const user = await createUser()
  try {
    const program = await user.run()
    await eventually(() => expect(registered).not.toEqual([]))
    await program.page.close()
    await sleep(BROWSER_ICON_MS)
    expect(registered).toHaveLength(1)
    const item = await bus.proxy(registered[0] ?? '', '/StatusNotifierItem')
    expect(await item.$props.Title).toBe('Loomwell')
    await item.Activate(0, 0)
    await eventually(() => expect(program.pages()).toHaveLength(1))
  } finally {
    await user.close()
    bus.connection.end()
    await session.end()
    vi.unstubAllEnvs()
    rmSync(home, { recursive: true, force: true })
  }
})
