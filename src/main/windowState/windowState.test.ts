import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createTestHost } from '@loomwell/desktop-host/testing'
import { createTestClock } from '@shared/testing/testClock'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { cascadePosition, createWindowState } from '.'

let folder = ''
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'window-state-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

const clock = createTestClock()
const host = createTestHost()
const open = (width: number, height: number) => host.windows.create({ width, height })
const createState = () => createWindowState({ dataDirectory: folder, screen: host.screen, clock })
const saved = (name: string) => {
  try {
    return JSON.parse(readFileSync(join(folder, `${name}-window-state.json`), 'utf8'))
  } catch {
    return null
  }
}

describe('the main window', () => {
  it.each([
    ['{"width":850,"height":700}', null],
    ['{"width":1280.6,"height":800.2}', { width: 1281, height: 800 }],
    ['{"width":"1280","height":800}', null],
    ['{"width":1280', null],
  ])('reads %s as %j', (content, size) => {
    writeFileSync(join(folder, 'main-window-state.json'), content)
    expect(createState().main.read()).toEqual(size)
  })

  it('remembers its size once it has settled, but never that of the sign-in screens', async () => {
    const state = createState()
    const window = open(1100, 760)
    state.followMainWindow(window)
    window.resize({ width: 1200, height: 800 })
    await clock.advance(1000)
    expect(saved('main')).toBeNull()

    state.setMainWindowStatePersistence(true)
    window.resize({ width: 1300, height: 800 })
    await clock.advance(399)
    window.resize({ width: 1400, height: 800 })
    await clock.advance(399)
    expect(saved('main')).toBeNull()
    await clock.advance(1)
    expect(saved('main')).toEqual({ width: 1400, height: 800 })

    window.resize({ width: 800, height: 600 })
    await clock.advance(1000)
    window.minimise()
    expect([state.main.save(window), saved('main')]).toEqual([false, { width: 1400, height: 800 }])
  })
})

it('opens the next document in the size in which the last one was closed', async () => {
  const state = createState()
  const window = open(1000, 760)
  state.followDocumentWindow(window)
  window.resize({ width: 1050, height: 700 })
  window.close()
  expect(await state.documentWindowBounds()).toEqual({ x: 0, y: 0, width: 1050, height: 700 })
  expect(await state.documentWindowBounds()).toMatchObject({ x: 32, y: 32 })
})

it('places documents in steps that stay on the screen', () => {
  const area = { x: 0, y: 25, width: 1440, height: 875 }
  const steps = [0, 1, 2, 3, 4, 7].map((step) =>
    cascadePosition(area, { width: 1000, height: 760 }, step),
  )
  expect(steps.map(({ x }) => x)).toEqual([0, 32, 64, 96, 128, 224])
  expect(steps.map(({ y }) => y)).toEqual([25, 57, 89, 121, 140, 140])
  expect(cascadePosition(area, { width: 2000, height: 2000 }, 5)).toEqual({ x: 0, y: 25 })
})
