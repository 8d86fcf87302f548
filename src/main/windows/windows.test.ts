import type { TestWindow } from '@loomwell/desktop-host/testing'
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { createDataFolder, startTestProgram, type TestProgram } from '../testing/program'
import { isDocumentWindowCommandAllowed } from './commandPolicy'

const CONVERSATION = '0b9d4a52-7f0e-4c1e-9d5e-2f1f3f0a9c11'

let folder: string
let program: TestProgram
let main: TestWindow
beforeEach(async () => {
  vi.spyOn(console, 'info').mockImplementation(() => undefined)
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  folder = createDataFolder()
  program = await startTestProgram(folder)
  main = program.window()
})

describe('a new window', () => {
  it('is shown when its page is ready', () => {
    main.paint()
    expect(main.isShown).toBe(false)
    main.note('app:renderer-ready')
    expect(main.isShown).toBe(true)
  })

  it('is shown anyway, 1500 ms after its first frame', async () => {
    main.paint()
    await program.clock.advance(1499)
    expect(main.isShown).toBe(false)
    await program.clock.advance(1)
    expect(main.isShown).toBe(true)
  })
})

it('tells the page that follows a stuck one why it is there', () => {
  main.note('app:renderer-ready')
  main.getStuck()
  expect(main.sent).toEqual([])
  main.note('app:renderer-ready')
  expect(main.sent).toEqual([['window:begun-anew']])
})

it('hands links of its pages to the system, and mail only from where it is written', async () => {
  await main.request('instances:add', { baseUrl: 'team.example' })
  const links = {
    'HTTPS://a.example\\../b?c=d e': 'https://a.example/b?c=d%20e',
    'MAILTO:b@a.example': 'mailto:b@a.example',
    'mailto:b@a.example?Subject=1+1&attach=/etc/passwd&body=a%0Ab':
      'mailto:b@a.example?subject=1%2B1&body=a%0Ab',
    'file:///etc/passwd': null,
    'slack://open': null,
  }
  Object.keys(links).forEach(main.askToOpen)
  const opened = Object.values(links).filter((link) => link !== null)
  expect(program.host.log.of('links.open')).toEqual(opened.map((link) => [link]))
})

it('lets no document or chat window change who is signed in, or administer', () => {
  const commands = {
    loomwell_auth_config: true,
    loomwell_auth_refresh: false,
    loomwell_auth_read_refresh_token: false,
    loomwell_set_base_url: false,
    loomwell_admin_app_list: false,
    loomwell_knowledge_search: true,
    'notifications.list': true,
  }
  const allowed = Object.keys(commands).map((name) => [name, isDocumentWindowCommandAllowed(name)])
  expect(Object.fromEntries(allowed)).toEqual(commands)
})

describe('a document window', () => {
  async function openDocument(path: string) {
    await main.request('instances:add', { baseUrl: 'team.example' })
    await main.request('document-window:open', path)
    return program.window()
  }

  it('shows one path of the deployment in use, and belongs to it', async () => {
    const document = await openDocument('workspace/notes/a b.md')
    const { activeId } = await program.roster()
    expect(await document.request('document-window:get-bootstrap')).toEqual({
      role: 'document',
      path: 'workspace/notes/a b.md',
      instanceId: activeId,
    })
    await main.request('instances:add', { baseUrl: 'other.example' })
    await expect(program.invoke('loomwell_auth_config', {}, document)).rejects.toThrow(
      'Document window is no longer bound to the active Deployment.',
    )
    await document.request('document-window:close-self')
    await main.request('document-window:close-self')
    expect([document.isDestroyed, main.isDestroyed]).toEqual([true, false])
  })

  it('may not do what only the main window may', async () => {
    const document = await openDocument('a.md')
    const refusals = {
      'instances:add': 'Auxiliary windows cannot add Deployments.',
      'instances:switch': 'Auxiliary windows cannot switch Deployments.',
      'instances:signOut': 'Auxiliary windows cannot sign out Deployments.',
      'instances:retrySession': 'Auxiliary windows cannot retry Deployment sessions.',
      'document-window:open': 'Auxiliary windows cannot open another document window.',
      'chat-window:open': 'Only the main window can open a Chat window.',
      'localBridge:listShortcuts': 'Only the main Chat window can manage local folder consent.',
    }
    for (const [channel, message] of Object.entries(refusals)) {
      await expect(document.request(channel, 'x'), channel).rejects.toThrow(message)
    }
    await expect(program.invoke('loomwell_auth_login', {}, document)).rejects.toThrow(
      'Auxiliary windows cannot invoke deployment/auth mutation command "loomwell_auth_login".',
    )
    main.resize({ width: 1200, height: 800 })
    expect(await program.invoke('loomwell_save_main_window_state', {}, document)).toBe(false)
    expect(await program.invoke('loomwell_save_main_window_state', {}, main)).toBe(true)
  })
})

describe('a chat window', () => {
  let deployment: SampleDeployment
  beforeEach(async () => {
    deployment = await startDeployment()
  })

  it('needs a signed-in user and a conversation', async () => {
    await expect(main.request('chat-window:open', CONVERSATION)).rejects.toThrow(
      'Sign in to open a Chat window.',
    )
    await expect(main.request('chat-window:open', `{${CONVERSATION}}`)).rejects.toThrow(
      'Invalid Chat conversation.',
    )
  })

  it('is opened once for a conversation, and lost with its user', async () => {
    await program.signIn(deployment, 'maria@northlight.example')
    await main.request('chat-window:open', CONVERSATION)
    const chat = program.window()
    await main.request('chat-window:open', CONVERSATION)
    expect(program.host.windows.all()).toEqual([main, chat])

    chat.askToOpen('mailto:b@a.example')
    expect(program.host.log.of('links.open')).toEqual([])
    await program.invoke('loomwell_auth_config', {}, chat)
    await program.invoke('loomwell_auth_clear_refresh_token', {}, main)
    await expect(program.invoke('loomwell_auth_config', {}, chat)).rejects.toThrow(
      'Chat window is no longer bound to the active session.',
    )
  })
})
