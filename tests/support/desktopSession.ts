import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createClient, defineInterface } from 'dbus-native'

export interface DesktopSession {
  env: Record<'HOME' | 'XDG_CONFIG_HOME' | 'XDG_RUNTIME_DIR' | 'DBUS_SESSION_BUS_ADDRESS', string>
  end(): Promise<void>
}

/** Somebody has logged in and unlocked their keyring. */
export async function openSession(
  home: string,
  person: { uid?: number; gid?: number } = {},
): Promise<DesktopSession> {
  const script =
    'echo | gnome-keyring-daemon --unlock --components=secrets >/dev/null; echo "$DBUS_SESSION_BUS_ADDRESS"; read end'
  const env = { HOME: home, XDG_CONFIG_HOME: home, XDG_RUNTIME_DIR: home }
  const { PATH, TESTS_RUN_BY } = process.env
  const session = spawn('dbus-run-session', ['--', 'sh', '-c', script], {
    ...person,
    stdio: ['pipe', 'pipe', 'ignore'],
    env: { ...env, PATH, TESTS_RUN_BY },
  })
  const [address] = (await once(session.stdout, 'data')) as [Buffer]
  return {
    env: { ...env, DBUS_SESSION_BUS_ADDRESS: String(address).trim() },
    async end() {
      session.stdin.end()
      await once(session, 'exit')
    },
  }
}

/** The keyring asks for its password from now on, and nobody answers. */
export async function lockKeyring(busAddress: string) {
  const bus = createClient({ busAddress })
  const ignore = { handler: () => undefined }
  const prompter = defineInterface({
    name: 'org.gnome.keyring.internal.Prompter',
    methods: { BeginPrompting: { in: { callback: 'o' }, ...ignore } },
  })
  await bus.export('/org/gnome/keyring/Prompter', prompter)
  await bus.ownName('org.gnome.keyring.SystemPrompter')
  await bus.invoke({
    destination: 'org.freedesktop.secrets',
    path: '/org/freedesktop/secrets',
    interface: 'org.freedesktop.Secret.Service',
    member: 'Lock',
    signature: 'ao',
    body: [['/org/freedesktop/secrets/collection/login']],
  })
}
