/*
 * Checks the meeting settings store, the parsing of retention days and the list of deployments
 * offered for summaries. The store tests go through `openSettings`, which puts an in-memory bridge
 * in place of the main process and starts the controller. Saves run through that bridge, and
 * `tell` plays recording events into the listener that `start` registered. The other two tests are
 * tables of inputs and expected results for plain functions.
 */
import type { MeetingSettings, RecordingStateEvent } from '@shared/bridge'
import { expect, it, vi } from 'vitest'
import { createMeetingSettings } from './createMeetingSettings'
import { parseDays } from './RetentionField'
import { summaryBackends } from './summaryBackends'

const settings: MeetingSettings = {
  keepAudio: true,
  audioRetentionDays: 30,
  detectionEnabled: false,
  automaticSummaries: true,
}

/**
 * Each call builds its own bridge, event target and controller, so no state passes from one test
 * to the next.
 */
function openSettings() {
  let tell: (event: RecordingStateEvent) => void = () => {}
  let stored = settings
  const bridge = {
    getSettings: async () => stored,
    setSettings: vi.fn(async (changes: Partial<MeetingSettings>) => {
      // Builds a new object, so the shared `settings` constant keeps its values for the other
      // tests.
      stored = { ...stored, ...changes }
    }),
    onRecordingState(listener: typeof tell) {
      tell = listener
      return () => {}
    },
  }
  // Passed in place of the default `window`, so the change event can be counted here alone.
  const page = new EventTarget()
  const onChanged = vi.fn()
  page.addEventListener('loomwell:meeting-settings-changed', onChanged)
  const controller = createMeetingSettings(bridge, page)
  controller.start()
  const state = controller.store.getState
  return { bridge, controller, state, onChanged, tell: (event: RecordingStateEvent) => tell(event) }
}

it('takes back what could not be saved, and says why', async () => {
  const { bridge, controller, state, onChanged } = openSettings()
  // `start` does not wait for its first read, and `save` returns false while the settings are
  // still null.
  await vi.waitFor(() => expect(state().settings).toEqual(settings))
  expect(await controller.save({ detectionEnabled: true })).toBe(true)
  expect(onChanged).toHaveBeenCalledOnce()

  // From here the bridge rejects without touching `stored`, so the read that follows the failure
  // returns keepAudio true and the detectionEnabled true saved before.
  bridge.setSettings.mockRejectedValue(new Error('The disk is full.'))
  const saved = controller.save({ keepAudio: false })
  // Checked before the promise is awaited: the change has to be visible while the save is still
  // running.
  expect(state()).toMatchObject({ settings: { keepAudio: false } })
  expect(await saved).toBe(false)
  expect(state()).toMatchObject({
    settings: { keepAudio: true, detectionEnabled: true },
    notice: { message: 'The disk is full.' },
  })
  // Still one call, from the first save: a refused save must not announce a change.
  expect(onChanged).toHaveBeenCalledOnce()
})

it('warns of a recording that macOS refused, until the next one starts', () => {
  const { state, tell } = openSettings()
  const recordingId = '20260105-090000-abcdef'
  tell({ recordingId, status: 'recording' })
  tell({ recordingId, status: 'error', kind: 'system-audio-permission' })
  expect(state().isSystemAudioBlocked).toBe(true)
  tell({ recordingId, status: 'recording' })
  expect(state().isSystemAudioBlocked).toBe(false)
})

// Only plain whole numbers from 1 up count. '007' gives 7, while '1e3' is refused although
// `Number` would read it as 1000. The last case is 2^53 + 1, which a JavaScript number cannot hold
// exactly.
it.each([
  ['1', 1],
  ['007', 7],
  ['0', null],
  ['-3', null],
  ['2.5', null],
  ['1e3', null],
  ['', null],
  ['9007199254740993', null],
])('reads %j days as %s', (text, days) => expect(parseDays(text)).toBe(days))

const SIGNED_OUT = { id: 'c', displayName: 'c', signedIn: false }

// The signed-out deployment is added in each case and must never be offered. One signed-in
// deployment needs no question, unless another was chosen: with 'a' chosen and only 'b' signed in,
// the value is empty and 'b' has to be picked by hand.
it.each<[signedIn: string[], chosen: string | undefined, value: string, offered: string[]]>([
  [['a'], undefined, '', []],
  [['a'], 'a', 'a', []],
  [['a', 'b'], 'b', 'b', ['a', 'b']],
  [['a', 'b'], undefined, '', ['The first signed-in Deployment', 'a', 'b']],
  [['b'], 'a', '', ['Choose a signed-in Deployment', 'b']],
])('signed in at %j, with %s chosen for summaries', (signedIn, chosenId, value, offered) => {
  const instances = signedIn.map((id) => ({ id, displayName: id, signedIn: true }))
  const choice = summaryBackends([...instances, SIGNED_OUT], chosenId)
  expect([choice.value, choice.options.map(({ label }) => label)]).toEqual([value, offered])
})
