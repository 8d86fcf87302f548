import { askForSignal, type Bus, type BusName } from './bus'

const SERVICE = {
  destination: 'org.freedesktop.secrets',
  path: '/org/freedesktop/secrets',
  interface: 'org.freedesktop.Secret.Service',
}
const PROMPT_INTERFACE = 'org.freedesktop.Secret.Prompt'
const USUAL = 'default'
const NOTHING = '/'

/**
 * Login screens make a keyring for everybody. Who logs in without one, in a terminal or automatically, has none until
 * a program asks for it; the desktop lets them choose its password.
 */
export function createKeyringMaker(connect: (name: BusName) => Promise<Bus>) {
  let hasAsked = false

  /** Returns whether there is a new one. */
  return async (): Promise<boolean> => {
    const bus = await connect('session')
    // Who has said no is not asked again before the next start.
    if (hasAsked || (await bus.call(SERVICE, 'ReadAlias', 's', USUAL)) !== NOTHING) return false
    hasAsked = true
    const { Variant } = await import('dbus-native')
    const label = { 'org.freedesktop.Secret.Collection.Label': new Variant('s', 'Default keyring') }
    const answer = await bus.call(SERVICE, 'CreateCollection', 'a{sv}s', label, USUAL)
    const [, path] = answer as [keyring: string, prompt: string]
    if (path === NOTHING) return true
    const prompt = { ...SERVICE, path, interface: PROMPT_INTERFACE }
    const [isDismissed] = await askForSignal(bus, prompt, 'Completed', () =>
      bus.call(prompt, 'Prompt', 's', ''),
    )
    return isDismissed === false
  }
}
