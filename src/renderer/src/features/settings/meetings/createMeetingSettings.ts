import type { LoomwellBridge, MeetingSettings } from '@shared/bridge'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { failureMessage } from '@renderer/services/loomwell/transport'
import { MEETING_SETTINGS_CHANGED } from '@renderer/services/speech/meetingSettings'
import type { Notice } from '@renderer/kit/settings/SettingsNotice'

interface MeetingSettingsState {
  /** Null until they have been read. */
  readonly settings: MeetingSettings | null
  /** The last recording was refused, as it would have held one side only. */
  readonly isSystemAudioBlocked: boolean
  readonly notice: Notice | null
}

/** What the program does with meetings. The main process owns it; this shows and changes it. */
export interface MeetingSettingsController {
  readonly store: ReadableStore<MeetingSettingsState>
  /** Reads the settings and follows recordings. Returns a function that ends this. */
  start(): () => void
  /** Shows the change at once, and takes it back if it cannot be kept. Returns whether it was. */
  save(changes: Partial<MeetingSettings>): Promise<boolean>
  /** Runs an action and shows its failure at the foot of the page. */
  attempt(run: () => Promise<unknown>, failed: string): Promise<boolean>
  dismissWarning(): void
}

type MeetingsBridge = Pick<
  LoomwellBridge['meetings'],
  'getSettings' | 'setSettings' | 'onRecordingState'
>

export function createMeetingSettings(
  meetings: MeetingsBridge,
  page: EventTarget = window,
): MeetingSettingsController {
  const store = createStore<MeetingSettingsState>()(() => ({
    settings: null,
    isSystemAudioBlocked: false,
    notice: null,
  }))
  const { getState, setState } = store
  const show = (settings: MeetingSettings) => setState({ settings })

  async function attempt(run: () => Promise<unknown>, failed: string) {
    setState({ notice: null })
    try {
      await run()
      return true
    } catch (failure) {
      setState({ notice: { kind: 'error', message: failureMessage(failure, failed) } })
      return false
    }
  }

  return {
    store,
    attempt,

    start() {
      void attempt(
        async () => show(await meetings.getSettings()),
        'Could not read the meeting settings.',
      )
      return meetings.onRecordingState(({ kind, status }) => {
        if (kind === 'system-audio-permission') setState({ isSystemAudioBlocked: true })
        else if (status === 'recording') setState({ isSystemAudioBlocked: false })
      })
    },

    async save(changes) {
      const { settings } = getState()
      if (!settings) return false
      setState({ settings: { ...settings, ...changes } })
      if (changes.detectionEnabled !== undefined) setState({ isSystemAudioBlocked: false })
      const isKept = await attempt(
        () => meetings.setSettings(changes),
        'Could not save the meeting settings. Try again.',
      )
      if (isKept) page.dispatchEvent(new Event(MEETING_SETTINGS_CHANGED))
      else await meetings.getSettings().then(show, () => undefined)
      return isKept
    },

    dismissWarning: () => setState({ isSystemAudioBlocked: false }),
  }
}
