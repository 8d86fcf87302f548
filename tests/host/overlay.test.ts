import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { HostOverlay } from '@loomwell/desktop-host'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { PNG } from 'pngjs'
import { eventually } from '../support/eventually'
import { openOtherProgram } from '../support/otherProgram'
import { startWindowManager } from '../support/windowManager'
import { startHost, type TestHost } from './support'

const run = promisify(execFile)
const person = (...args: string[]) => run('xdotool', args)

let test: TestHost
let manager: { stop(): void }
beforeAll(async () => {
  test = await startHost()
  manager = await startWindowManager()
})
afterAll(async () => {
  await test.close()
  manager.stop()
})

async function openOverlay(takesPointer: boolean): Promise<HostOverlay> {
  const overlay = test.host.windows.createOverlay({
    width: 96,
    height: 40,
    takesPointer,
    channels: ['ran'],
  })
  expect(await overlay.isSupported()).toBe(true)
  await overlay.loadPage('pill.html')
  return overlay
}

/** What the screen shows there: red, green and blue. */
async function colourAt(x: number, y: number): Promise<number[]> {
  const args = ['-window', 'root', '-crop', `1x1+${x}+${y}`, 'png:-']
  const { stdout } = await run('import', args, { encoding: 'buffer' })
  return [...PNG.sync.read(stdout).data.subarray(0, 3)]
}

it('learns where the screens are although no window has been open before', async () => {
  const overlay = test.host.windows.createOverlay({ width: 96, height: 40, channels: [] })
  expect(await overlay.isSupported()).toBe(true)
  expect(await test.host.screen.workAreaNear('pointer')).toMatchObject({ width: 1600 })
  overlay.close()
})

it('shows its page above a window that keeps the keyboard and the clicks', async () => {
  const window = await test.openWindow()
  await test.run(
    window,
    `void (() => {
      document.body.innerHTML = '<textarea style="position: fixed; inset: 0; width: 100%"></textarea>'
      document.querySelector('textarea').focus()
      window.clicks = 0
      addEventListener('click', () => clicks++)
    })()`,
  )
  const [left, top] = (await test.run(window, '[screenX, screenY]')) as [number, number]
  const overlay = await openOverlay(false)
  const centre = [left + 248, top + 220] as const
  overlay.setBounds({ x: left + 200, y: top + 200, width: 96, height: 40 })
  expect(await colourAt(...centre)).not.toEqual([0, 200, 0])
  overlay.show()
  await eventually(async () => expect(await colourAt(...centre)).toEqual([0, 200, 0]))

  await eventually(() => expect(window.isFocused).toBe(true))
  await person('mousemove', ...centre.map(String), 'click', '1', 'type', 'still here')
  await eventually(async () => {
    expect(await test.run(window, `[document.querySelector('textarea').value, clicks]`)).toEqual([
      'still here',
      1,
    ])
  })
  expect(test.host.windows.all()).toEqual([window])
  overlay.hide()
  await eventually(async () => expect(await colourAt(...centre)).not.toEqual([0, 200, 0]))
  overlay.close()
  window.close()
})

it('hides the window of its page from a person, however late the display is', async () => {
  for (const lateMs of [300, 400, 500]) {
    const [overlay] = await Promise.all([openOverlay(false), test.display.stall(lateMs)])
    overlay.close()
  }
})

it('is not lost where nothing can be shown: whoever brings it back would do so for ever', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const other = await startHost()
  vi.stubEnv('DISPLAY', undefined)
  const overlay = other.host.windows.createOverlay({ width: 96, height: 40, channels: [] })
  const bringBack = vi.fn()
  overlay.onLost(bringBack)
  expect(await overlay.isSupported()).toBe(false)
  await eventually(() => expect(overlay.isDestroyed).toBe(true))
  vi.unstubAllEnvs()
  await other.close()
  expect(bringBack).not.toHaveBeenCalled()
})

it('is lost when its page crashes again at once: nobody could load it again', async () => {
  const overlay = await openOverlay(false)
  const lost = new Promise<void>((resolve) => overlay.onLost(resolve))
  for (const title of ['First', 'Second']) {
    await test.run(overlay, `void (document.title = '${title}')`)
    const crash = test.drive(title, async (page) => {
      const session = await page.context().newCDPSession(page)
      await session.send('Page.crash')
    })
    await crash.catch(() => undefined)
  }
  await lost
})

it('answers its page on the channels that are open to it only', async () => {
  const heard: unknown[] = []
  test.host.bridge.handle('token', () => 'secret')
  test.host.bridge.on('sign out', () => heard.push('sign out'))
  const overlay = await openOverlay(false)
  await test.run(overlay, `host.note('sign out')`)
  await expect(test.run(overlay, `host.request('token')`)).rejects.toThrow('may not ask')
  expect(heard).toEqual([])
  overlay.close()
})

it('knows whether a person types into its windows or into another program', async () => {
  const window = await test.openWindow()
  const { hasKeyboard } = test.host.windows
  await eventually(async () => expect(await hasKeyboard()).toBe(true))
  const program = await openOtherProgram()
  await eventually(async () => expect(await hasKeyboard()).toBe(false))
  program.close()
  window.close()
})

it('shows what its page painted last, although the program was busy', async () => {
  const overlay = await openOverlay(false)
  overlay.setBounds({ x: 300, y: 300, width: 96, height: 40 })
  overlay.show()
  await eventually(async () => expect(await colourAt(348, 320)).toEqual([0, 200, 0]))
  await test.run(
    overlay,
    `void (async () => {
      const { style } = document.querySelector('i')
      for (const blue of [10, 20, 30, 40, 50, 60, 70, 80, 90, 100]) {
        style.background = \`rgb(0 0 \${blue})\`
        await new Promise(requestAnimationFrame)
      }
    })()`,
  )
  const isFreeAt = performance.now() + 300
  while (performance.now() < isFreeAt);
  await eventually(async () => expect(await colourAt(348, 320)).toEqual([0, 0, 100]))
  overlay.close()
})

it('follows the hand of a person where its page lets them', async () => {
  const overlay = await openOverlay(true)
  const places: unknown[] = []
  overlay.onMoved((bounds) => places.push(bounds))
  overlay.setBounds({ x: 300, y: 300, width: 96, height: 40 })
  overlay.show()
  await eventually(async () => expect(await colourAt(348, 320)).toEqual([0, 200, 0]))
  await person('mousemove', '348', '320', 'mousedown', '1', 'sleep', '0.2')
  await person('mousemove', '448', '370', 'sleep', '0.2', 'mouseup', '1')
  await eventually(() => expect(places).toEqual([{ x: 400, y: 350, width: 96, height: 40 }]))
  expect(await colourAt(448, 370)).toEqual([0, 200, 0])
  const { screen } = test.host
  expect(await screen.workAreaNear('pointer')).toEqual(await screen.primaryWorkArea())
  overlay.close()
})
