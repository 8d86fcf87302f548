import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, it, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock } from '@shared/testing/testClock'
import { createDataFolder, startTestProgram, type TestProgram } from '../testing/program'
import { createDrafts } from '.'

beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => undefined)
})

const read = (program: TestProgram, owner: object) => program.window().request('drafts:read', owner)

it('keeps drafts and what nobody has taken through a restart, each for its person, and none after the log-out', async () => {
  const folder = createDataFolder()
  const saved = () =>
    readFileSync(join(folder, 'app.loomwell.desktop.dev/drafts.json'), 'utf8').toString()
  const deployment = await startDeployment()
  const first = await startTestProgram(folder)
  await first.signIn(deployment, 'maria@northlight.example')
  const { activeId: instanceId, activeIdentity } = await first.roster()
  const maria = { instanceId, userId: activeIdentity?.id }
  const write = (program: TestProgram, chat: string, text: string) =>
    program.window().request('drafts:write', { ...maria, chat, text })
  await write(first, 'conversation:1', 'Ask In')
  await write(first, 'conversation:1', 'Ask Ines')
  await write(first, 'conversation:2', 'Sent')
  await write(first, 'conversation:2', '')
  const send = (chat: string, text: string) =>
    first.window().request('drafts:write', { ...maria, chat, text, isSent: true })
  await send('conversation:1', 'Taken')
  await send('conversation:1', '')
  await send('conversation:1', 'Still there?')
  await send('conversation:3', 'Hello')
  await write(first, 'conversation:4', 'Replied ')
  await send('conversation:4', 'Replied')
  expect(await read(first, maria)).toEqual({
    'conversation:1': 'Ask Ines',
    'conversation:4': 'Replied ',
  })
  expect(first.window().sent.filter(([channel]) => channel === 'drafts:changed')).toEqual([])
  await first.quit()

  const second = await startTestProgram(folder)
  await second.signedIn()
  expect(await read(second, maria)).toEqual({
    'conversation:1': 'Still there?\n\nAsk Ines',
    'conversation:3': 'Hello',
    'conversation:4': 'Replied ',
  })
  expect(await read(second, { ...maria, userId: 'tomas' })).toEqual({})

  await second.invoke('loomwell_auth_clear_refresh_token')
  await write(second, 'conversation:1', 'Too late')
  expect(await read(second, maria)).toEqual({})
  expect(saved()).not.toContain('Ines')
  await second.quit()
  expect(saved()).not.toContain('late')
})

it('makes a draft again of what nobody has taken when its page goes', async () => {
  const program = await startTestProgram(createDataFolder())
  await program.signIn(await startDeployment(), 'maria@northlight.example')
  const { activeId: instanceId, activeIdentity } = await program.roster()
  const maria = { instanceId, userId: activeIdentity?.id }
  const write = (chat: string, text: string, isSent?: boolean) =>
    program.window().request('drafts:write', { ...maria, chat, text, isSent })
  await write('conversation:1', 'Queued', true)
  await write('conversation:1', 'Half a thought')
  await write('conversation:2', 'Taken', true)
  await write('conversation:2', '', true)
  program.window().reload()
  const drafts = { 'conversation:1': 'Queued\n\nHalf a thought' }
  expect(await read(program, maria)).toEqual(drafts)
  program.window().reload()
  expect(await read(program, maria)).toEqual(drafts)
})

it('gives each page back its own, and nothing after the log-out', () => {
  const drafts = createDrafts({
    path: join(createDataFolder(), 'drafts.json'),
    clock: createTestClock(),
  })
  const [closed, open] = [{}, {}]
  const chat = { instanceId: 'a', userId: 'maria', chat: 'conversation:1' }
  drafts.write({ ...chat, text: 'On its way', isSent: true }, closed)
  drafts.write({ ...chat, text: 'Taken', isSent: true }, open)
  drafts.write({ ...chat, text: '', isSent: true }, open)
  expect(drafts.takeBack(open)).toEqual([])
  expect(drafts.takeBack(closed)).toMatchObject([{ text: 'On its way' }])
  drafts.write({ ...chat, text: 'Mine', isSent: true }, open)
  drafts.forget('a')
  expect(drafts.takeBack(open)).toEqual([])
})

it('has on the disk what somebody writes without a pause, also when the disk was full meanwhile', async () => {
  const inTheWay = join(createDataFolder(), 'full')
  const path = join(inTheWay, 'drafts.json')
  const clock = createTestClock()
  const drafts = createDrafts({ path, clock })
  async function type(words: number) {
    for (let count = 1; count <= words; count += 1) {
      const text = 'word '.repeat(count)
      drafts.write({ instanceId: 'a', userId: 'maria', chat: 'new', text })
      await clock.advance(100)
    }
  }
  await type(20)
  expect(readFileSync(path, 'utf8')).toContain('word '.repeat(17))

  rmSync(inTheWay, { recursive: true })
  writeFileSync(inTheWay, '')
  await type(30)
  rmSync(inTheWay)
  await clock.advance(5000)
  expect(readFileSync(path, 'utf8')).toContain('word '.repeat(30))
})
