import { rm } from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { join } from 'node:path'
import timers from 'node:timers/promises'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import type { HostWindow } from '@loomwell/desktop-host'
import { drawing } from '../support/drawing'
import { eventually } from '../support/eventually'
import { DOCUMENTS, PAGE_ORIGIN, startHost, type TestHost } from './support'

let test: TestHost
let window: HostWindow
let asked: string[]
beforeAll(async () => {
  test = await startHost()
  window = await test.openWindow()
})
afterAll(() => test.close())
beforeEach(async () => {
  // A new window is ten times the work of a new page.
  if (window.isDestroyed) window = await test.openWindow()
  else await window.loadPage()
  asked = []
  return window.onOpenRequest((url) => asked.push(url))
})
afterEach(() => {
  vi.unstubAllEnvs()
})

/** For what a window keeps or does only once, whatever page it shows. */
async function replaceWindow() {
  window.close()
  window = await test.openWindow()
}

const hasClosed = (one: HostWindow) => new Promise<void>((resolve) => one.onClosed(resolve))

it('opens windows although the browser of another computer has taken the marks of this one away', async () => {
  const profile = join(test.directory, 'browser')
  for (const mark of ['SingletonLock', 'SingletonSocket']) await rm(join(profile, mark))
  const other = await test.openWindow()
  other.close()
})

it.each([
  ['a script that navigates', `location.href = 'https://example.com/a'`, 'https://example.com/a'],
  ['a script that opens a window', `window.open('https://example.com/b')`, 'https://example.com/b'],
  ['an empty page', `location.href = 'about:blank'`, 'about:blank'],
  ['a mail link', `follow('mailto:ines@example.com')`, 'mailto:ines@example.com'],
  ['a link for a new window', `follow('https://example.com/c', '_blank')`, 'https://example.com/c'],
  ['a form', `submit('https://example.com/d')`, 'https://example.com/d?'],
])('stays where it is and reports %s', async (_case, script, url) => {
  await test.run(
    window,
    `void (() => {
      const follow = (href, target = '') => {
        const link = Object.assign(document.createElement('a'), { href, target })
        document.body.append(link)
        link.click()
      }
      const submit = (action) => {
        const form = Object.assign(document.createElement('form'), { action })
        document.body.append(form)
        form.submit()
      }
      ${script}
    })()`,
  )
  await eventually(() => expect(asked).toEqual([url]))
  expect(await test.run(window, 'location.href')).toBe(`${PAGE_ORIGIN}/`)
})

it('opens no window for a person either, not even from a frame that may', async () => {
  await test.run(
    window,
    `new Promise((resolve) => {
      document.body.innerHTML = '<a href="https://example.com/a">Link</a>'
      const frame = document.createElement('iframe')
      frame.sandbox = 'allow-popups allow-popups-to-escape-sandbox allow-scripts'
      frame.srcdoc = '<a href="https://example.com/b" target="_blank">Framed</a><input>'
      frame.onload = resolve
      document.body.append(frame)
    }).then(() => {})`,
  )
  await test.drive(window, async (page) => {
    const before = page.context().pages().length
    await page.getByText('Link').click({ modifiers: ['Control'] })
    await page.getByText('Link').click({ button: 'middle' })
    await page.frameLocator('iframe').getByText('Framed').click()
    await page.keyboard.press('Control+N')
    await page.keyboard.press('Control+T')
    await eventually(() => {
      const url = 'https://example.com/'
      expect(asked).toEqual([`${url}a`, `${url}a`, `${url}b`])
    })
    expect(page.context().pages()).toHaveLength(before)
  })
})

it('opens what a frame wants only after a click, and one thing for each', async () => {
  await test.run(
    window,
    `new Promise((resolve) => {
      onmessage = resolve
      const frame = document.createElement('iframe')
      frame.sandbox = 'allow-popups allow-popups-to-escape-sandbox allow-scripts'
      frame.srcdoc = \`<button>Open</button><script>
        const openMany = (name) => {
          for (const scheme of ['https://example.com/', 'mailto:ines@example.com?subject=']) {
            window.open(scheme + name)
            const link = Object.assign(document.createElement('a'), { href: scheme + name, target: '_blank' })
            document.body.append(link)
            link.click()
          }
        }
        openMany('unasked')
        document.querySelector('button').onclick = () => openMany('asked')
        parent.postMessage('done', '*')
      <\\/script>\`
      document.body.append(frame)
    }).then(() => {})`,
  )
  await test.drive(window, async (page) => {
    const click = page.frameLocator('iframe').getByText('Open').click()
    // Its windows are closed while it lasts. Now and then, nobody hears that it has ended.
    click.catch(() => undefined)
    await eventually(() => expect(asked).toEqual(['https://example.com/asked']))
  })
})

it.each(['click', 'Control+click', 'middle click'])(
  'stays where it is on a %s on a file that the program does not have',
  async (how) => {
    await test.run(window, `void (document.body.innerHTML = '<a href="notes.md">Notes</a>')`)
    await test.drive(window, async (page) => {
      const modifiers = how.startsWith('Control') ? (['Control'] as const) : []
      const button = how.startsWith('middle') ? 'middle' : 'left'
      await page.getByText('Notes').click({ modifiers: [...modifiers], button })
    })
    expect(await test.run(window, `document.body.textContent`)).toBe('Notes')
    expect(asked).toEqual([])
  },
)

it('refuses whatever a script asks a person, also in a PDF', async () => {
  const pdf = `%PDF-1.7
    1 0 obj<</Type/Catalog/Pages 2 0 R/OpenAction<</S/JavaScript/JS(app.response("Password?"))>>>>endobj
    2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
    3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]>>endobj
    trailer<</Root 1 0 R>>`
  expect(await test.run(window, `[prompt('Password?'), confirm('Sure?')]`)).toEqual([null, false])
  const answer = await test.drive(window, async (page) => {
    const devTools = await page.context().newCDPSession(page)
    await devTools.send('Page.enable')
    const closed = new Promise((resolve) => devTools.on('Page.javascriptDialogClosed', resolve))
    // Nobody answers here, as the test's own tool would do.
    page.on('dialog', () => {})
    await page.evaluate(`void (() => {
      const frame = document.createElement('iframe')
      frame.src = URL.createObjectURL(new Blob([${JSON.stringify(pdf)}], { type: 'application/pdf' }))
      document.body.append(frame)
    })()`)
    return closed
  })
  expect(answer).toMatchObject({ result: false })
})

it('follows a person to another place of the program, however they click', async () => {
  await test.run(window, `void (document.body.innerHTML = '<a href="/settings">Settings</a>')`)
  await test.drive(window, (page) => page.getByText('Settings').click({ modifiers: ['Control'] }))
  await eventually(async () => {
    expect(await test.run(window, 'location.href')).toBe(`${PAGE_ORIGIN}/settings`)
  })
  expect(asked).toEqual([])
})

it('loads a place again that is called like a file', async () => {
  await test.run(window, `void history.pushState(null, '', '/files/notes.md')`)
  const reloaded = new Promise<void>((resolve) => window.onLoadStarted(resolve))
  await test.run(window, 'void setTimeout(() => location.reload())')
  await reloaded
  expect(await test.run(window, '[document.title, location.pathname]')).toEqual([
    'A page of the program',
    '/files/notes.md',
  ])
})

it('leaves keys and clicks to the page before it takes what the browser would do with them', async () => {
  await test.run(
    window,
    `void (() => {
      document.body.innerHTML = '<input><p>Text</p>'
      window.seen = []
      const note = (event) => seen.push([event.type, event.key, event.defaultPrevented])
      document.querySelector('input').addEventListener('keydown', (event) => {
        note(event)
        if (event.key === 'u') event.stopPropagation()
      })
      addEventListener('keydown', note)
      addEventListener('keydown', (event) => (window.last = event))
    })()`,
  )
  await test.drive(window, async (page) => {
    await page.locator('input').focus()
    await page.keyboard.press('Control+k')
    await page.keyboard.press('Control+u')
    // The key of "r" on a Russian keyboard.
    const key = { key: 'к', windowsVirtualKeyCode: 82, modifiers: 2 }
    const session = await page.context().newCDPSession(page)
    await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key })
    await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key })
  })
  expect(await test.run(window, '[last.key, last.defaultPrevented]')).toEqual(['к', true])
  const letters = ((await test.run(window, 'seen')) as unknown[][]).filter(
    ([, key]) => key !== 'Control',
  )
  expect(letters).toEqual([
    ['keydown', 'k', false],
    ['keydown', 'k', false],
    ['keydown', 'u', false],
    ['keydown', 'к', false],
    ['keydown', 'к', false],
  ])
})

it('writes times as they are written where the person lives, also in documents', async () => {
  vi.stubEnv('LC_ALL', 'de_DE.UTF-8')
  const time = `new Date(2027, 0, 4, 15).toLocaleTimeString(undefined, { timeStyle: 'short' })`
  const openDocument = async () => {
    const opened = await test.openWindow()
    await test.run(
      opened,
      `new Promise((resolve) => {
        const html = \`<script>onmessage = () => parent.postMessage(${time}, '*')</script>\`
        globalThis.framedPages = new Map([['key', html]])
        const frame = document.createElement('iframe')
        frame.src = '${DOCUMENTS}key'
        frame.onload = () => resolve()
        document.body.append(frame)
      })`,
    )
    return opened
  }
  const [first, second] = [await openDocument(), await openDocument()]
  expect(await test.run(second, time)).toBe('15:00')
  const timeInFrame = `new Promise((resolve) => {
    onmessage = ({ data }) => resolve(data)
    frames[0].postMessage('', '*')
  })`
  expect(await test.run(second, timeInFrame)).toBe('15:00')
  // Both documents can share a process, in which one of them has seen to this.
  const closed = hasClosed(first)
  first.close()
  await closed
  await eventually(async () => expect(await test.run(second, timeInFrame)).toBe('15:00'))
  second.close()
})

it('grows no larger than the screen', async () => {
  const { width, height } = window.size()
  window.setSize({ width: 5000, height: 5000 })
  const isInside = 'innerWidth === screen.availWidth && outerHeight <= screen.availHeight'
  await eventually(async () => expect(await test.run(window, isInside)).toBe(true))
  window.setSize({ width, height })
  await eventually(async () => {
    expect(await test.run(window, '[outerWidth, outerHeight]')).toEqual([width, height])
  })
})

it('keeps its smallest size and tells of every new one', async () => {
  await replaceWindow()
  let resized = 0
  window.onResized(() => resized++)
  window.setMinSize({ width: 500, height: 400 })
  window.setSize({ width: 640, height: 480 })
  await eventually(() => expect(resized).toBe(1))
  window.setSize({ width: 300, height: 300 })
  await eventually(async () => {
    expect(await test.run(window, '[outerWidth, outerHeight]')).toEqual([500, 400])
  })
  expect(window.size()).toEqual({ width: 500, height: 400 })
})

it('comes back where the last window of its kind stood', async () => {
  await test.drive(window, async (page) => {
    const devTools = await page.context().newCDPSession(page)
    const { windowId } = await devTools.send('Browser.getWindowForTarget')
    await devTools.send('Browser.setWindowBounds', { windowId, bounds: { left: 70, top: 90 } })
  })
  await eventually(() => expect(Reflect.get(window, 'position')).toEqual({ x: 70, y: 90 }))
  const closed = hasClosed(window)
  window.close()
  await closed
  window = await test.openWindow()
  expect(await test.run(window, '[screenX, screenY]')).toEqual([70, 90])
})

it('opens again after the last window closed', async () => {
  for (const open of test.host.windows.all()) {
    const closed = hasClosed(open)
    open.close()
    await closed
  }
  expect(test.host.windows.all()).toEqual([])

  window = await test.openWindow()
  expect(await test.run(window, 'document.title')).toBe('A page of the program')
})

const crashBrowser = (justBefore = () => {}) =>
  test.drive(window, async (page) => {
    const session = await page.context().browser()?.newBrowserCDPSession()
    justBefore()
    await session?.send('Browser.crash')
  })

it('comes back where it was after the browser crashed', async () => {
  await replaceWindow()
  await test.run(window, `void (location.hash = 'notes')`)
  const reloaded = new Promise<void>((resolve) => window.onLoadStarted(resolve))
  await Promise.allSettled([crashBrowser(), reloaded])
  expect(await test.run(window, 'location.href')).toBe(`${PAGE_ORIGIN}/#notes`)
})

it('opens all the same when the browser crashes meanwhile', async () => {
  await replaceWindow()
  let opening = window
  await crashBrowser(() => {
    opening = test.host.windows.create({ width: 800, height: 600 })
    opening.loadPage().catch(() => {
      // It loads when the window is back.
    })
  }).catch(() => {})
  await eventually(async () => {
    expect(await test.run(opening, 'document.title')).toBe('A page of the program')
  })
  opening.close()
})

it('brings a crashed page back', async () => {
  await replaceWindow()
  const reloaded = new Promise<void>((resolve) => window.onLoadStarted(resolve))
  const crash = test.drive(window, async (page) => {
    const session = await page.context().newCDPSession(page)
    await session.send('Page.crash')
  })
  await Promise.allSettled([crash, reloaded])
  await eventually(async () => {
    expect(await test.run(window, 'document.title')).toBe('A page of the program')
  })
})

it('opens a window anew whose page is stuck, without the drawings that may have kept it', async () => {
  const picture = { type: 'image/svg+xml', bytes: Buffer.from(drawing(1)) }
  expect(await test.host.windows.canBeDrawn(picture)).toBe(true)
  // Pauses are short from the start. Once the window is there, a minute passes in a second or two.
  const { setTimeout: wait } = timers
  let speed = 1
  vi.spyOn(timers, 'setTimeout').mockImplementation((ms = 0, ...rest) =>
    wait(ms > 1000 ? 100 : ms / speed, ...rest),
  )
  syncBuiltinESMExports()
  await replaceWindow()
  speed = 50
  const now = performance.now.bind(performance)
  vi.spyOn(performance, 'now').mockImplementation(() => now() * speed)
  for (const time of ['first', 'second']) {
    await test.run(window, `void (location.hash = '${time}')`)
    const reloaded = new Promise<void>((resolve) => window.onLoadStarted(resolve))
    window.send('run', 0, '(() => { for (;;); })()')
    await reloaded
  }
  expect(await test.run(window, 'location.href')).toBe(`${PAGE_ORIGIN}/`)
  expect(await test.host.windows.canBeDrawn(picture)).toBe(false)

  // One that is to close does so in place of that.
  await test.run(window, `void addEventListener('beforeunload', () => {})`)
  window.send('run', 0, '(() => { for (;;); })()')
  const closed = hasClosed(window)
  window.close()
  await closed
  vi.restoreAllMocks()
  syncBuiltinESMExports()
})

it('types into the field that has the focus, and says when there is none', async () => {
  await test.run(
    window,
    `void (document.body.innerHTML = '<input><p contenteditable><b>One</b></p><button>Go</button>')`,
  )
  const focus = (selector: string) =>
    test.run(window, `document.querySelector('${selector}').focus()`)
  await focus('input')
  await window.insertText('Hello')
  await focus('p')
  await window.insertText('Two ')
  await focus('button')
  await expect(window.insertText('Lost')).rejects.toThrow('No text field has the focus.')
  expect(await test.run(window, `document.querySelector('input').value`)).toBe('Hello')
  expect(await test.run(window, `document.querySelector('p').textContent`)).toContain('Two ')
})
