/*
 * Checks the order in which createLoadedModels falls back when a chosen model is gone, using a
 * filesOf that notes each model it hands out.
 */
import { createTestClock } from '@shared/testing/testClock'
import { expect, it } from 'vitest'
import type { Models } from './createModels'
import { createLoadedModels } from './loadedModels'

it('takes the model for dictation where the one for meetings was deleted', async () => {
  const installed = ['best', 'german']
  const taken: string[] = []
  const filesOf = async (id: string | null) => {
    const found = id === null ? installed[0] : installed.find((each) => each === id)
    if (!found) throw new Error('It is gone.')
    taken.push(found)
    return { id: found, files: {} }
  }
  const loaded = createLoadedModels({ filesOf } as unknown as Models, createTestClock())
  loaded.choose('dictation', 'german')
  loaded.choose('meeting', 'deleted')
  await loaded.ensure('meeting')
  // Asking for 'deleted' rejects before anything is noted, then the dictation choice succeeds.
  // 'best' would appear only if that failed as well.
  expect(taken).toEqual(['german'])
})
