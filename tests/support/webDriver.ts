import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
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
  close(): Promise<void>
}

function createBrowser(command: Command, close: () => Promise<void>): OtherBrowser {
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
    close,
  }
}

/** It ends with the tests, also when they don't come to close it. */
function startProgram(name: string, ...args: string[]) {
  const program = spawn(name, args, { stdio: 'ignore' })
  process.once('exit', () => program.kill())
  return program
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

/** Firefox takes the commands itself, where a file in its profile says. */
export async function startFirefox(): Promise<OtherBrowser> {
  const profile = mkdtempSync(join(tmpdir(), 'firefox-'))
  writeFileSync(join(profile, 'user.js'), 'user_pref("marionette.port", 0);')
  const browser = startProgram('firefox-esr', '--headless', '--marionette', '--profile', profile)
  const portFile = join(profile, 'MarionetteActivePort')
  const socket = connect(await eventually(() => Number(readFileSync(portFile, 'utf8'))))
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
  return createBrowser(command, async () => {
    browser.kill()
    await once(browser, 'exit')
    rmSync(profile, { recursive: true, force: true, maxRetries: 10 })
  })
}

const ADDRESSES: Record<string, string> = {
  Navigate: 'url',
  ExecuteScript: 'execute/sync',
  ElementClick: 'element/{id}/click',
  ElementSendKeys: 'element/{id}/value',
}

/** Safari's engine, which takes the commands over HTTP. It needs a display. */
export async function startSafari(): Promise<OtherBrowser> {
  const place = createServer().listen(0, '127.0.0.1')
  await once(place, 'listening')
  const { port } = place.address() as AddressInfo
  place.close()
  const driver = startProgram('WebKitWebDriver', `--port=${port}`)
  async function ask(path: string, parameters: object, method = 'POST') {
    const address = `http://127.0.0.1:${port}/session${path}`
    const answer = await fetch(address, { method, body: JSON.stringify(parameters) })
    const { value } = (await answer.json()) as { value: unknown }
    if (!answer.ok) throw new Error(JSON.stringify(value))
    return value
  }
  const started = await eventually(() => ask('', { capabilities: {} }))
  const session = `/${(started as { sessionId: string }).sessionId}`
  const command: Command = (name, parameters) =>
    ask(`${session}/${ADDRESSES[name]?.replace('{id}', String(parameters.id))}`, parameters)
  return createBrowser(command, async () => {
    await ask(session, {}, 'DELETE')
    driver.kill()
  })
}
