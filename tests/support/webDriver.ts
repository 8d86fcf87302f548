import { spawn } from 'node:child_process'
import { randomInt } from 'node:crypto'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { connect, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { eventually } from './eventually'

type Command = (name: string, parameters: Record<string, unknown>) => Promise<unknown>

/** Keys without a letter, within a text to type. */
export const ENTER = '\uE007'
export const NEW_LINE = '\uE008\uE007\uE008'

/** Any browser but Chromium, by what WebDriver can do in all of them. */
export interface OtherBrowser {
  open(address: string): Promise<unknown>
  /** Runs the body of a function in the page, and resolves with what it returns. */
  run(body: string): Promise<unknown>
  /** Waits for an element with this label or text. */
  find(name: string): Promise<unknown>
  press(name: string): Promise<unknown>
  /** Into whatever has the focus. */
  type(text: string): Promise<unknown>
}

/** Takes what is to be called when the test is over, however it ends. */
type AtEnd = (end: () => Promise<void>) => void

function createBrowser(command: Command): OtherBrowser {
  const run = (script: string) => command('ExecuteScript', { script, args: [] })
  const idOf = (element: unknown) => Object.values(element as object)[0] as unknown
  async function find(name: string) {
    const path = `//*[@aria-label="${name}" or text()[normalize-space()="${name}"]]`
    const element = await run(
      `return document.evaluate('${path}', document, null, 9).singleNodeValue`,
    )
    if (!element) throw new Error(`Nothing on the page is called "${name}".`)
    return idOf(element)
  }
  return {
    open: (url) => command('Navigate', { url }),
    run,
    find: (name) => eventually(() => find(name)),
    press: (name) => eventually(async () => command('ElementClick', { id: await find(name) })),
    async type(text) {
      const id = idOf(await run('return document.activeElement'))
      await command('ElementSendKeys', { id, text })
    },
  }
}

/** `timeout` ends it with whatever it has started, also when nobody is left to ask for that. */
function startProgram(atEnd: AtEnd, name: string, ...args: string[]) {
  const program = spawn('timeout', ['5m', name, ...args], {
    stdio: 'ignore',
    // Safari's engine takes a third less work without a graphics card's help, which tests don't have.
    env: { ...process.env, WEBKIT_DISABLE_COMPOSITING_MODE: '1' },
  })
  const ended = once(program, 'exit')
  const kill = () => void program.kill()
  process.once('exit', kill)
  atEnd(async () => {
    process.off('exit', kill)
    kill()
    await ended
  })
}

/** Each message has its length before it, and comes as the answer to one. */
async function* messagesFrom(socket: Socket) {
  let received = Buffer.alloc(0)
  for await (const part of socket) {
    received = Buffer.concat([received, part as Buffer])
    const start = received.indexOf(':') + 1
    const end = start + Number.parseInt(String(received), 10)
    if (start === 0 || received.length < end) continue
    yield JSON.parse(String(received.subarray(start, end))) as unknown[]
    received = received.subarray(end)
  }
}

/** Leaves out work for what no test sees: the start page, and whatever might be opened next. */
const FIREFOX_PREFERENCES = `
user_pref("marionette.port", 0);
user_pref("browser.startup.page", 0);
user_pref("browser.newtab.preload", false);
user_pref("dom.ipc.processPrelaunch.enabled", false);
// Pictures a second, drawn without a graphics card.
user_pref("layout.frame_rate", 10);
`

/** Firefox takes the commands itself, where a file in its profile says. */
export async function startFirefox(atEnd: AtEnd): Promise<OtherBrowser> {
  const profile = mkdtempSync(join(tmpdir(), 'firefox-'))
  atEnd(() => rm(profile, { recursive: true, force: true, maxRetries: 10 }))
  writeFileSync(join(profile, 'user.js'), FIREFOX_PREFERENCES)
  startProgram(atEnd, 'firefox-esr', '--headless', '--marionette', '--profile', profile)
  const socket = await eventually(async () => {
    const port = readFileSync(join(profile, 'MarionetteActivePort'), 'utf8')
    const attempt = connect(Number(port))
    await once(attempt, 'connect')
    return attempt
  })
  const messages = messagesFrom(socket)
  await messages.next()
  const command: Command = async (name, parameters) => {
    const text = JSON.stringify([0, 0, `WebDriver:${name}`, parameters])
    socket.write(`${Buffer.byteLength(text)}:${text}`)
    const { value: [, , failure, result] = [] } = await messages.next()
    if (failure) throw new Error(JSON.stringify(failure))
    return (result as { value?: unknown }).value
  }
  await command('NewSession', {})
  return createBrowser(command)
}

const ADDRESSES: Record<string, string> = {
  Navigate: 'url',
  ExecuteScript: 'execute/sync',
  ElementClick: 'element/{id}/click',
  ElementSendKeys: 'element/{id}/value',
}

/** Safari's engine, which takes the commands over HTTP. It needs a display. */
export async function startSafari(atEnd: AtEnd): Promise<OtherBrowser> {
  // Below those that the system gives to whoever takes any port.
  const port = randomInt(10_000, 32_000)
  startProgram(atEnd, 'WebKitWebDriver', `--port=${port}`)
  async function ask(path: string, parameters: object) {
    const address = `http://127.0.0.1:${port}/session${path}`
    const answer = await fetch(address, { method: 'POST', body: JSON.stringify(parameters) })
    const { value } = (await answer.json()) as { value: unknown }
    if (!answer.ok) throw new Error(JSON.stringify(value))
    return value
  }
  const started = await eventually(() => ask('', { capabilities: {} }))
  const session = `/${(started as { sessionId: string }).sessionId}`
  return createBrowser((name, parameters) =>
    ask(`${session}/${ADDRESSES[name]?.replace('{id}', String(parameters.id))}`, parameters),
  )
}
