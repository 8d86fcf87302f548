/*
 * Follows personal values through two sign-ins, a restart and two log-outs, with real program
 * instances sharing one data folder. The steps build on each other: what the second program reads
 * depends on what the first one wrote and under which deployment.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { createDataFolder, startTestProgram } from '../testing/program'

beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => undefined)
})

it('keeps what pages note for whoever is signed in, and removes that of the person who logs out', async () => {
  const folder = createDataFolder()
  const first = await startTestProgram(folder)
  const write = (key: string, value: string | null, isBrief = false) =>
    first.window().request('personalValues:write', { key, value, isBrief })
  const read = (program = first) => program.window().request('personalValues:read')

  await first.signIn(await startDeployment(), 'maria@northlight.example')
  const { activeId: northlight } = await first.roster()
  await write('folders', 'of Northlight')
  await write('chats', 'of Northlight')
  await first.signIn(await startDeployment(), 'tomas@northlight.example')
  await write('folders', 'of Harbour')
  await write('selected', 'a plan', true)
  // The key contains the id of Northlight, so the value belongs to that deployment although
  // Harbour is active now.
  await write(`recent:${northlight}`, 'opened just before')
  // Writing "folders" under Harbour emptied Northlight's entry, while "chats" was not written
  // again and stays.
  const kept = { folders: 'of Harbour', chats: 'of Northlight' }
  const recent = { [`recent:${northlight}`]: 'opened just before' }
  expect(await read()).toEqual({ ...kept, ...recent, selected: 'a plan' })
  await first.quit()

  const second = await startTestProgram(folder)
  // Brief values live in the memory of the program, so "selected" is gone after the restart.
  expect(await read(second)).toEqual({ ...kept, ...recent })
  await second.window().request('instances:signOut', northlight)
  expect(await read(second)).toEqual({ folders: 'of Harbour' })

  await second.invoke('loomwell_auth_clear_refresh_token')
  const late = { key: 'folders', value: 'too late' }
  // Nobody is signed in to Harbour any more, so this write must not bring the value back.
  await second.window().request('personalValues:write', late)
  expect(await read(second)).toEqual({})
})
