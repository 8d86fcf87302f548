import { rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { randomUUID } from 'node:crypto'
import { createBroker, createClient, defineInterface, Variant } from 'dbus-native'
import { person } from './dictation'

const PATH = '/org/freedesktop/portal/desktop'
const REPEAT_AFTER_MS = 500
const REPEAT_MS = 30

type Options = Record<string, unknown>
type Call = { session?: string; options: Options }
type Context = { sender?: string }

/** Lends a shortcut and presses keys as GNOME 48 does, with all its oddities. */
export async function startLendingDesktop() {
  const socket = join(tmpdir(), `desktop-${randomUUID()}`)
  const broker = createBroker()
  const address = await new Promise<string>((resolve, reject) => {
    broker.listen({ socket }, (error, address) => (error ? reject(error) : resolve(address)))
  })
  const bus = createClient({ busAddress: address })
  /** What the person was asked. */
  const questions: string[] = []
  const known = new Set<unknown>()
  const programs = new Map<string, string>()
  let shortcuts = ''
  let sessions = 0
  let repeating: NodeJS.Timeout | undefined

  /** The answer comes after the call, as a signal of an object that is made for it. */
  async function answer(
    { sender = '' }: Context,
    options: Options,
    code: number,
    results: Options,
  ) {
    const request = defineInterface({
      name: 'org.freedesktop.portal.Request',
      signals: { Response: { args: { response: 'u', results: 'a{sv}' } } },
    })
    const handle = `${PATH}/request/${sender.slice(1).replaceAll('.', '_')}/${options.handle_token}`
    const exported = await bus.export(handle, request)
    setTimeout(() => {
      request.emit.Response?.(code, results)
      void exported.remove()
    })
    return handle
  }

  const asked = <Asked extends Call>(
    names: Record<string, string>,
    handler: (call: Asked, from: Context) => Promise<string>,
  ) => ({ in: names, out: { handle: 'o' }, handler })
  const createSession = asked({ options: 'a{sv}' }, async ({ options }: Call, from) => {
    const session = `${PATH}/session/${++sessions}`
    const closing = defineInterface({
      name: 'org.freedesktop.portal.Session',
      methods: { Close: { handler: () => undefined } },
    })
    await bus.export(session, closing)
    return answer(from, options, 0, { session_handle: new Variant('s', session) })
  })
  const version = (value: number) => ({
    version: { type: 'u', access: 'read' as const, get: () => value },
  })

  const registry = defineInterface({
    name: 'org.freedesktop.host.portal.Registry',
    methods: {
      Register: {
        in: { program: 's', options: 'a{sv}' },
        handler: ({ program }: { program: string }, { sender = '' }: Context) =>
          void programs.set(sender, program),
      },
    },
  })
  const keys = { trigger_description: new Variant('s', 'Press <Control><Alt>space') }
  const lent = { shortcuts: new Variant('a(sa{sv})', [['any', keys]]) }
  const lender = defineInterface({
    name: 'org.freedesktop.portal.GlobalShortcuts',
    methods: {
      CreateSession: createSession,
      BindShortcuts: asked(
        { session: 'o', wishes: 'a(sa{sv})', parent: 's', options: 'a{sv}' },
        ({ session, wishes, options }: Call & { wishes: [string, Options][] }, from) => {
          const [[name, { description, preferred_trigger: trigger }] = ['', {}]] = wishes
          // Programs without a name of at least two parts are turned away.
          if (!programs.get(from.sender ?? '')?.includes('.')) return answer(from, options, 2, {})
          if (!known.has(name)) questions.push(`${description}: ${trigger}`)
          known.add(name)
          shortcuts = session ?? ''
          return answer(from, options, 2, lent)
        },
      ),
      ListShortcuts: asked({ session: 'o', options: 'a{sv}' }, ({ options }, from) =>
        answer(from, options, 0, lent),
      ),
    },
    properties: version(1),
    signals: {
      Activated: { args: { session: 'o', name: 's', time: 't', options: 'a{sv}' } },
      Deactivated: { args: { session: 'o', name: 's', time: 't', options: 'a{sv}' } },
    },
  })
  const remote = defineInterface({
    name: 'org.freedesktop.portal.RemoteDesktop',
    methods: {
      CreateSession: createSession,
      SelectDevices: asked({ session: 'o', options: 'a{sv}' }, ({ options }: Call, from) => {
        if (!known.has(options.restore_token)) questions.push('Allow remote interaction')
        return answer(from, options, 0, {})
      }),
      Start: asked({ session: 'o', parent: 's', options: 'a{sv}' }, ({ options }: Call, from) => {
        const token = randomUUID()
        known.add(token)
        const results = { devices: new Variant('u', 1), restore_token: new Variant('s', token) }
        return answer(from, options, 0, results)
      }),
      NotifyKeyboardKeysym: {
        in: { session: 'o', options: 'a{sv}', key: 'i', state: 'u' },
        handler: ({ key, state }: { key: number; state: number }) =>
          void person(state ? 'keydown' : 'keyup', `0x${key.toString(16)}`),
      },
    },
    properties: version(2),
  })
  for (const each of [registry, lender, remote]) await bus.export(PATH, each)
  await bus.ownName('org.freedesktop.portal.Desktop')

  const tell = (signal: 'Activated' | 'Deactivated') =>
    lender.emit[signal]?.(shortcuts, 'any', 0, {})
  const silence = () => clearInterval(repeating)
  return {
    address,
    questions,
    hold() {
      tell('Activated')
      repeating = setTimeout(() => {
        repeating = setInterval(() => tell('Activated'), REPEAT_MS)
      }, REPEAT_AFTER_MS)
    },
    letGo: {
      'the last key': () => (silence(), tell('Deactivated')),
      /** Nothing is told then. */
      Control: silence,
    },
    stop() {
      silence()
      bus.connection.end()
      broker.close()
      rmSync(socket, { force: true })
    },
  }
}
