import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createBroker, createClient, defineInterface, type MessageBus, Variant } from 'dbus-native'
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import { createLinuxParts } from './index'

/** A bus of our own, on which the test plays the desktop. */
let desktop: MessageBus
let stop: () => void
beforeAll(async () => {
  const folder = mkdtempSync(join(tmpdir(), 'bus-'))
  const broker = createBroker()
  const address = await new Promise<string>((resolve, reject) => {
    broker.listen({ socket: join(folder, 'bus') }, (error, address) =>
      error ? reject(error) : resolve(address),
    )
  })
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', address)
  vi.stubEnv('DBUS_SYSTEM_BUS_ADDRESS', address)
  desktop = createClient({ busAddress: address })
  stop = () => {
    broker.close()
    rmSync(folder, { recursive: true, force: true })
  }
})
afterAll(() => {
  vi.unstubAllEnvs()
  stop()
})

const parts = createLinuxParts({ name: 'test', productName: 'Test', startCommand: ['test'] }, () =>
  tmpdir(),
)

it('tells when the desktop shows no notification', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const onFailed = vi.fn()
  parts.notifications.show({ title: 'Dictation could not start', body: '', onFailed })
  await vi.waitFor(() => expect(onFailed).toHaveBeenCalled())
})

it('shows notifications, hears clicks and takes them back', async () => {
  const shown: unknown[] = []
  const closed: number[] = []
  const service = defineInterface({
    name: 'org.freedesktop.Notifications',
    methods: {
      Notify: {
        in: {
          app: 's',
          replaces: 'u',
          icon: 's',
          title: 's',
          body: 's',
          actions: 'as',
          hints: 'a{sv}',
          expiry: 'i',
        },
        out: { id: 'u' },
        handler: ({ app, title, body, actions }) => shown.push([app, title, body, actions]),
      },
      CloseNotification: { in: { id: 'u' }, handler: ({ id }) => void closed.push(id) },
    },
    signals: {
      ActionInvoked: { args: { id: 'u', action: 's' } },
      NotificationClosed: { args: { id: 'u', reason: 'u' } },
    },
  })
  await desktop.export('/org/freedesktop/Notifications', service)
  const name = await desktop.ownName('org.freedesktop.Notifications')
  onTestFinished(() => name.release())

  const onClick = vi.fn()
  parts.notifications.show({ title: 'Starting soon', body: 'At <10:30> & later' })
  await vi.waitFor(() => expect(shown).toHaveLength(1))
  const withdraw = parts.notifications.show({ title: 'Chat completed', body: 'Ready.', onClick })
  await vi.waitFor(() =>
    expect(shown).toEqual([
      ['Test', 'Starting soon', 'At &lt;10:30&gt; &amp; later', []],
      ['Test', 'Chat completed', 'Ready.', ['default', '']],
    ]),
  )
  await vi.waitFor(() => {
    service.emit.ActionInvoked?.(2, 'default')
    expect(onClick).toHaveBeenCalled()
  })
  withdraw()
  await vi.waitFor(() => expect(closed).toEqual([2]))
})

it('stands in the panel with a picture and a menu', async () => {
  const registered: string[] = []
  const watcher = defineInterface({
    name: 'org.kde.StatusNotifierWatcher',
    methods: {
      RegisterStatusNotifierItem: {
        in: { name: 's' },
        handler: ({ name }) => void registered.push(name),
      },
    },
  })
  const icon = { isTemplate: false, images: [{ size: 1, pixels: new Uint8Array([1, 2, 3, 4]) }] }
  const tray = await parts.tray.create(icon, 'Dictation off')
  expect(tray.isShown).toBe(false)
  // At login the panel may come after the program.
  await desktop.export('/StatusNotifierWatcher', watcher)
  await desktop.ownName('org.kde.StatusNotifierWatcher')
  await vi.waitFor(() => expect(tray.isShown).toBe(true))
  const onClick = vi.fn()
  const enable = vi.fn()
  tray.onClick(onClick)
  tray.setMenu([
    { label: 'Open', onClick },
    'separator',
    { label: 'Enable dictation', checked: false, onClick: enable },
  ])
  const [name = ''] = registered

  const item = await desktop.proxy(name, '/StatusNotifierItem')
  expect(await item.$props.IconPixmap).toEqual([[1, 1, Buffer.from([4, 1, 2, 3])]])
  expect(await item.$props.ToolTip).toEqual(['', [], 'Dictation off', ''])
  await item.Activate(0, 0)
  expect(onClick).toHaveBeenCalledOnce()

  const menu = await desktop.proxy(name, '/MenuBar')
  const [, [, , entries]] = await menu.GetLayout(0, -1, [])
  expect(entries).toEqual([
    [1, { label: 'Open' }, []],
    [2, { type: 'separator' }, []],
    [3, { label: 'Enable dictation', 'toggle-type': 'checkmark', 'toggle-state': 0 }, []],
  ])
  await menu.Event(3, 'clicked', ['s', ''], 0)
  expect(enable).toHaveBeenCalledWith(true)
  tray.destroy()
})

it('asks with the desktop’s own file dialog', async () => {
  const questions: unknown[] = []
  const answers = [
    [0, { uris: ['file:///home/ines/Q3%20Report.pdf'] }],
    [1, {}],
  ]
  const request = defineInterface({
    name: 'org.freedesktop.portal.Request',
    signals: { Response: { args: { response: 'u', results: 'a{sv}' } } },
  })
  const save = {
    in: { parent: 's', title: 's', options: 'a{sv}' },
    out: { handle: 'o' },
    async handler(
      {
        parent,
        title,
        options,
      }: { parent: string; title: string; options: Record<string, unknown> },
      { sender = '' }: { sender?: string },
    ) {
      const { handle_token: token, ...rest } = options
      questions.push([parent, title, rest])
      const caller = sender.slice(1).replaceAll('.', '_')
      const handle = `/org/freedesktop/portal/desktop/request/${caller}/${token}`
      const registration = await desktop.export(handle, request)
      setTimeout(() => {
        request.emit.Response?.(...(answers.shift() ?? []))
        void registration.remove()
      })
      return handle
    },
  }
  const chooser = defineInterface({
    name: 'org.freedesktop.portal.FileChooser',
    methods: { SaveFile: save },
  })
  await desktop.export('/org/freedesktop/portal/desktop', chooser)
  await desktop.ownName('org.freedesktop.portal.Desktop')

  const question = {
    method: 'SaveFile' as const,
    parent: 'x11:2a',
    title: 'Export PDF',
    proposedName: 'Q3.pdf',
    filters: [{ name: 'PDF', extensions: ['pdf'] }],
  }
  expect(await parts.askForFile(question)).toBe('/home/ines/Q3 Report.pdf')
  expect(await parts.askForFile(question)).toBeNull()
  const globs = [
    [0, '*.pdf'],
    [0, '*.PDF'],
  ]
  expect(questions[0]).toEqual([
    'x11:2a',
    'Export PDF',
    { modal: true, current_name: 'Q3.pdf', filters: [['PDF', globs]] },
  ])
  await expect(parts.askForFile({ ...question, method: 'OpenFile' })).rejects.toThrow()
})

it('hears when the machine goes to sleep and wakes', async () => {
  const manager = defineInterface({
    name: 'org.freedesktop.login1.Manager',
    signals: { PrepareForSleep: { args: { start: 'b' } } },
  })
  await desktop.export('/org/freedesktop/login1', manager)
  const heard: string[] = []
  parts.power.onSuspend(() => heard.push('suspend'))
  parts.power.onResume(() => heard.push('resume'))
  await vi.waitFor(() => {
    manager.emit.PrepareForSleep?.(true)
    expect(heard).toContain('suspend')
  })
  manager.emit.PrepareForSleep?.(false)
  await vi.waitFor(() => expect(heard.at(-1)).toBe('resume'))
})

it.each([true, false])(
  'asks once for a keyring where there is none, refused: %s',
  async (isRefused) => {
    const { makeKeyring } = createLinuxParts(
      { name: 'test', productName: 'Test', startCommand: [] },
      () => tmpdir(),
    )
    const path = '/org/freedesktop/secrets/prompt/1'
    const made = vi.fn(() => ({ keyring: '/', prompt: path }))
    const secrets = defineInterface({
      name: 'org.freedesktop.Secret.Service',
      methods: {
        ReadAlias: { in: { name: 's' }, out: { keyring: 'o' }, handler: () => '/' },
        CreateCollection: {
          in: { properties: 'a{sv}', alias: 's' },
          out: { keyring: 'o', prompt: 'o' },
          handler: made,
        },
      },
    })
    const prompt = defineInterface({
      name: 'org.freedesktop.Secret.Prompt',
      methods: {
        Prompt: {
          in: { window: 's' },
          handler: () => prompt.emit.Completed?.(isRefused, new Variant('s', '')),
        },
      },
      signals: { Completed: { args: { isDismissed: 'b', result: 'v' } } },
    })
    const exported = await Promise.all([
      desktop.export('/org/freedesktop/secrets', secrets),
      desktop.export(path, prompt),
    ])
    const owned = await desktop.ownName('org.freedesktop.secrets')
    expect(await makeKeyring()).toBe(!isRefused)
    expect(await makeKeyring()).toBe(false)
    expect(made).toHaveBeenCalledOnce()
    await Promise.all([owned.release(), ...exported.map((each) => each.remove())])
  },
)
