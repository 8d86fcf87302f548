/*
 * Checks which steps `syncWindowSizeMode` takes, and in which order, by giving it a bridge that
 * writes each command and size change down as text. Reading the size or the kind of window leaves
 * no entry.
 */
import { expect, it } from 'vitest'
import type { WindowSize } from '@shared/bridge'
import { syncWindowSizeMode } from './windowSizeMode'

/** A main window that remembers what it was told. */
function testWindow(size: WindowSize, savedSize = false) {
  const steps: string[] = []
  const note = (step: string, answer?: unknown) => {
    steps.push(step)
    return Promise.resolve(answer)
  }
  const inPixels = ({ width, height }: WindowSize) => `${width}×${height}`
  const bridge = {
    // `loomwell_set_main_window_state_persistence` with `{ enabled: false }` is noted as
    // `set_main_window_state_persistence false`. Each command answers `savedSize`, but only the
    // answer to the restore is looked at.
    invoke: (command: string, args?: object) =>
      note([command.replace('loomwell_', ''), ...Object.values(args ?? {})].join(' '), savedSize),
    window: {
      isDocumentWindow: async () => false,
      setMinSize: async (min: WindowSize) => void note(`min ${inPixels(min)}`),
      setSize: async (next: WindowSize) => void note(`size ${inPixels(next)}`),
      getInnerSize: async () => size,
    },
  }
  return { steps, bridge }
}

const noPersistence = 'set_main_window_state_persistence false'
const persistence = 'set_main_window_state_persistence true'

// One side over the limit is enough to shrink: 1400×650 exceeds 620×680 in width alone, while
// 600×650 fits on both sides.
it.each([
  [
    'makes a larger window small',
    true,
    { width: 1400, height: 650 },
    false,
    [noPersistence, 'min 560×620', 'size 620×680'],
  ],
  [
    'leaves a small one as it is',
    true,
    { width: 600, height: 650 },
    false,
    [noPersistence, 'min 560×620'],
  ],
  [
    'gives back the saved size',
    false,
    { width: 620, height: 680 },
    true,
    [persistence, 'min 900×640', 'restore_main_window_state'],
  ],
  [
    'or a good one',
    false,
    { width: 620, height: 680 },
    false,
    [persistence, 'min 900×640', 'restore_main_window_state', 'size 1100×760'],
  ],
])('%s', async (_, isAuthMode, size, hasSavedSize, expected) => {
  const { steps, bridge } = testWindow(size, hasSavedSize)
  await syncWindowSizeMode(isAuthMode, false, () => false, bridge)
  expect(steps).toEqual(expected)
})

it('stops as soon as a newer decision takes over', async () => {
  const { steps, bridge } = testWindow({ width: 1400, height: 900 })
  // The check comes before each step: with no steps and with one it lets the next run, with two it
  // stops, so no size is touched.
  await syncWindowSizeMode(true, true, () => steps.length === 2, bridge)
  expect(steps).toEqual(['save_main_window_state', noPersistence])
})
