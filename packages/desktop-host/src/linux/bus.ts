import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Message, MessageBus } from 'dbus-native'
import type { Unsubscribe } from '../host'

/** An object of another program on the bus, seen through one of its interfaces. */
interface RemoteObject {
  destination: string
  path: string
  interface: string
}

export interface Bus {
  /** Unlike the raw bus, a call waits as long as the other side takes, since that may be a person. */
  call(
    target: RemoteObject,
    member: string,
    signature?: string,
    ...body: unknown[]
  ): Promise<unknown>
  onSignal(
    source: Pick<RemoteObject, 'path' | 'interface'>,
    member: string,
    listener: (...body: unknown[]) => void,
  ): Promise<Unsubscribe>
  /** Calls for what the functions above do not cover. */
  readonly raw: MessageBus
}

export type BusName = 'session' | 'system'

function findAddress(name: BusName): string | null {
  if (name === 'system') {
    const socket = '/run/dbus/system_bus_socket'
    return (
      process.env.DBUS_SYSTEM_BUS_ADDRESS ?? (existsSync(socket) ? `unix:path=${socket}` : null)
    )
  }
  const socket = join(process.env.XDG_RUNTIME_DIR ?? '/nonexistent', 'bus')
  return process.env.DBUS_SESSION_BUS_ADDRESS ?? (existsSync(socket) ? `unix:path=${socket}` : null)
}

export const hasSessionBus = () => findAddress('session') !== null

/** Asks for what takes a person's answer, which comes as a signal. Returns what that says. */
export async function askForSignal(
  bus: Bus,
  source: Pick<RemoteObject, 'path' | 'interface'>,
  member: string,
  ask: () => Promise<unknown>,
): Promise<unknown[]> {
  let stopListening = () => {}
  try {
    return await new Promise<unknown[]>((resolve, reject) => {
      bus
        .onSignal(source, member, (...said) => resolve(said))
        .then((stop) => {
          stopListening = stop
          return ask()
        })
        .catch(reject)
    })
  } finally {
    stopListening()
  }
}

const SIGNAL = 4

/** Connects once, when the first part asks for it. Rejects where there is no such bus. */
export function createBusConnector(): (name: BusName) => Promise<Bus> {
  const buses = new Map<BusName, Promise<Bus>>()
  return (name) => {
    const known = buses.get(name) ?? connect(name)
    buses.set(name, known)
    return known
  }
}

async function connect(name: BusName): Promise<Bus> {
  const busAddress = findAddress(name)
  if (!busAddress) throw new Error(`There is no ${name} bus here.`)
  const { createClient } = await import('dbus-native')
  const raw = createClient({ busAddress, reconnect: true, timeout: 0 })
  await new Promise<void>((resolve, reject) => {
    raw.connection.on('error', reject)
    raw.getId().then(() => resolve(), reject)
  })
  return {
    raw,
    call: async (target, member, signature, ...body) =>
      raw.invoke({ ...target, member, signature, body }),
    async onSignal({ path, interface: from }, member, listener) {
      const heard = (message: Message) => {
        if (message.type !== SIGNAL || message.member !== member) return
        if (message.path === path && message.interface === from) listener(...(message.body ?? []))
      }
      raw.connection.on('message', heard)
      const subscription = await raw.watch(
        `type='signal',path='${path}',interface='${from}',member='${member}'`,
      )
      return () => {
        raw.connection.off('message', heard)
        subscription.remove().catch(() => {
          // The bus went first.
        })
      }
    },
  }
}
