import { spawn } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createSampleDeployment } from '@loomwell/sample-deployment'
import { createClient, type MessageBus } from 'dbus-native'
import { PNG } from 'pngjs'
import { beforeAll, expect, it, vi } from 'vitest'
import { startSoundServer, type SoundServer } from '../speech/soundServer'
import { openSession } from '../support/desktopSession'
import { HOTKEY, press, release, switchDictationOn } from '../support/dictation'
import { endAfterTests } from '../support/endings'
import { eventually } from '../support/eventually'
import { signIn } from '../support/signIn'
import { createUser, type RunningProgram, type UserOfProgram } from './runProgram'

const WIDTH = 1280

let user: UserOfProgram
let program: RunningProgram
let sound: SoundServer
let home: string
let bus: MessageBus
const endings = endAfterTests()

beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), 'gnome-'))
  endings.push(() => rmSync(home, { recursive: true, force: true, maxRetries: 10 }))
  const session = await openSession(home)
  endings.push(session.end)
  const busAddress = session.env.DBUS_SESSION_BUS_ADDRESS
  const shell = await startShell(session.env)
  bus = createClient({ busAddress })
  endings.push(() => bus.connection.end())
  // It begins with an overview of all windows.
  const hide = { path: '/org/gnome/Shell', interface: 'org.gnome.Shell', member: 'Eval' }
  await bus.invoke({ ...SHELL, ...hide, signature: 's', body: ['Main.overview.hide()'] })
  await bus.invoke({
    ...SPOKEN_DESKTOP,
    ...PROPERTIES,
    member: 'Set',
    signature: 'ssv',
    body: IS_OFF,
  })
  vi.stubEnv('DISPLAY', shell.display)
  vi.stubEnv('XAUTHORITY', shell.authority)
  vi.stubEnv('WAYLAND_DISPLAY', 'wayland-0')
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', busAddress)
  endings.push(() => vi.unstubAllEnvs())

  sound = await startSoundServer()
  const deployment = await createSampleDeployment()
  user = await createUser()
  endings.push(sound.stop, deployment.close, user.close)
  program = await user.run(`--deployment=${deployment.origin}`)
  await signIn(program.page)
})

/** The real desktop, with a screen that nobody sees. */
async function startShell(env: Record<string, string>) {
  const shell = spawn(
    'gnome-shell',
    ['--headless', '--wayland', '--virtual-monitor', `${WIDTH}x800`, '--unsafe-mode'],
    {
      stdio: ['ignore', 'ignore', 'pipe'],
      env: {
        ...env,
        PATH: process.env.PATH,
        DBUS_SYSTEM_BUS_ADDRESS: env.DBUS_SESSION_BUS_ADDRESS,
      },
    },
  )
  // To start an input method it forks, and runs a script before that takes over. Now and then the fork hangs, and the
  // whole shell waits for it. Nobody needs an input method here.
  const fork = ['--parent', String(shell.pid), '--exact', 'gnome-shell', '--older', '1']
  const rescue = setInterval(() => spawn('pkill', ['--signal', 'KILL', ...fork]), 1000)
  endings.push(() => {
    clearInterval(rescue)
    shell.kill()
  })
  let said = ''
  shell.stderr.on('data', (text) => {
    said += text
  })
  const display = await eventually(() => {
    const [, name] = /public X11 display (:\d+)[^]*GNOME Shell started/.exec(said) ?? []
    if (name) return name
    throw new Error(`The desktop is not there yet: ${said}`)
  })
  const key = readdirSync(home).find((name) => name.startsWith('.mutter-Xwaylandauth')) ?? ''
  return { display, authority: join(home, key) }
}

const SHELL = { destination: 'org.gnome.Shell' }

const PROPERTIES = { interface: 'org.freedesktop.DBus.Properties' }
const SPOKEN_DESKTOP = { destination: 'org.a11y.Bus', path: '/org/a11y/bus' }
const IS_OFF = ['org.a11y.Status', 'IsEnabled', ['b', false]]

/** Red, green and blue of each point in a part of the screen. */
async function coloursAt(left: number, top: number, width: number, height: number) {
  const file = join(home, 'picture.png')
  const screenshot = 'org.gnome.Shell.Screenshot'
  const path = '/org/gnome/Shell/Screenshot'
  const call = { path, interface: screenshot, member: 'ScreenshotArea', signature: 'iiiibs' }
  await bus.invoke({ ...SHELL, ...call, body: [left, top, width, height, false, file] })
  const { data } = PNG.sync.read(readFileSync(file))
  return Array.from({ length: width * height }, (_, at) => [...data.subarray(at * 4, at * 4 + 3)])
}

const isGreen = ([red = 0, green = 0, blue = 0]: number[]) => green > red + 50 && green > blue

it('shows above all programs that it listens', async () => {
  await switchDictationOn(program.page)
  const pill = () => coloursAt((WIDTH - 40) / 2, 30, 40, 60)
  expect((await pill()).some(isGreen)).toBe(false)
  press(...HOTKEY)
  await eventually(async () => expect((await pill()).some(isGreen)).toBe(true))
  release(...HOTKEY)
  await eventually(async () => expect((await pill()).some(isGreen)).toBe(false))
})

it('says where the keys for dictation are not heard', async () => {
  const goTo = (place: string) => program.page.evaluate(`void (location.hash = '${place}')`)
  await goTo('/settings?section=speech')
  await program.page.getByText('On Wayland the shortcut is heard only').waitFor()
  await goTo('/')
})

it('can be read by a screen reader that is switched on while it runs', async () => {
  const call = { ...SPOKEN_DESKTOP, interface: 'org.a11y.Bus', member: 'GetAddress' }
  const spoken = createClient({ busAddress: String(await bus.invoke(call)) })
  endings.push(() => spoken.connection.end())
  const programs = (await spoken.invoke({
    destination: 'org.a11y.atspi.Registry',
    path: '/org/a11y/atspi/accessible/root',
    interface: 'org.a11y.atspi.Accessible',
    member: 'GetChildren',
  })) as [destination: string, path: string][]
  const names = programs.map(([destination, path]) => {
    const name = { member: 'Get', signature: 'ss', body: ['org.a11y.atspi.Accessible', 'Name'] }
    return spoken.invoke({ destination, path, ...PROPERTIES, ...name })
  })
  expect(JSON.stringify(await Promise.all(names))).toContain('Chrom')
})

it('can be ended from its window where no panel shows its icon', async () => {
  await program.page.getByRole('button', { name: 'Account menu' }).click()
  await program.page.getByRole('menuitem', { name: 'Quit Loomwell' }).click()
  await program.ended
  program = await user.run()
})
