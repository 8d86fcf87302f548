/*
 * Configures meeting capture in the desktop app and shows a plain sentence elsewhere. One
 * controller per mounted panel holds the stored settings, the notice and the flag for blocked
 * system audio; the controls read from its store and save back through it, each sending just the
 * field it changes. Until the settings have been read, the controls show fallback values and are
 * marked as waiting. The recording model is the exception: it comes from the separate speech
 * settings and borrows the controller only to report failures.
 */
import type { LoomwellBridge } from '@shared/bridge'
import { useId, useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { Select } from '@renderer/kit/controls/Select'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { usePlatform } from '@renderer/services/session/platform'
import { useInstanceRoster } from '@renderer/services/session/useInstanceRoster'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import { SettingsWarning } from '@renderer/kit/settings/SettingsWarning'
import type { SpeechSettings } from '../speech/createSpeechSettings'
import { useSpeechSettings } from '../speech/useSpeechSettings'
import { createMeetingSettings, type MeetingSettingsController } from './createMeetingSettings'
import './MeetingSettings.css'
import { RecordingModelChoice } from './RecordingModelChoice'
import { RetentionField } from './RetentionField'
import { summaryBackends } from './summaryBackends'

/**
 * Decides whether capture is possible before the inner panel mounts, so that the inner one can
 * create its controller from a bridge that is certain to exist.
 */
export function MeetingSettingsPanel() {
  const speech = useSpeechSettings()
  const { bridge } = usePlatform()
  return (
    <SettingsGroup
      title="Meeting Capture"
      caption="Record both sides of a meeting and transcribe it locally into the Recordings library."
      isFirst
    >
      {speech && bridge ? (
        <MeetingPanel speech={speech} bridge={bridge} />
      ) : (
        <p className="settings-empty">Meeting capture is only available in the desktop app.</p>
      )}
    </SettingsGroup>
  )
}

function MeetingPanel({ speech, bridge }: { speech: SpeechSettings; bridge: LoomwellBridge }) {
  // The initializer runs once per mount. Creating the controller in the render body would give
  // every render a new store, and the settings read so far would be lost.
  const [meetings] = useState(() => createMeetingSettings(bridge.meetings))
  const { settings, isSystemAudioBlocked, notice } = useStore(meetings.store)
  useStarted(meetings)

  // Missing settings mean not read yet, which is different from read and switched off. The
  // switches and the backend choice wait on this, and the retention field is disabled.
  const isUnread = !settings
  // The fallbacks here and below are for display while unread: detection off, summaries on, audio
  // kept, and 30 days for its retention. None of them is saved unless the user acts.
  const isDetecting = settings?.detectionEnabled ?? false
  const isSummarising = settings?.automaticSummaries ?? true
  const isKeepingAudio = settings?.keepAudio ?? true
  return (
    <>
      <RecordingModelChoice speech={speech} attempt={meetings.attempt} />
      <SettingRow label="Detect meetings automatically">
        <SlideToggle
          checked={isDetecting}
          label={['Enable meeting detection', 'Disable meeting detection']}
          waiting={isUnread}
          onChange={(detectionEnabled) => void meetings.save({ detectionEnabled })}
        />
      </SettingRow>
      <SettingRow
        label="Generate Recording Summaries automatically"
        help="Summaries are generated from the finalized meeting transcript and stay in the Recordings library."
      >
        <SlideToggle
          checked={isSummarising}
          label={['Enable automatic Recording Summaries', 'Disable automatic Recording Summaries']}
          waiting={isUnread}
          onChange={(automaticSummaries) => void meetings.save({ automaticSummaries })}
        />
      </SettingRow>
      <SummaryBackend
        chosenId={settings?.summaryBackendInstanceId}
        waiting={isUnread}
        onChoose={(summaryBackendInstanceId) => void meetings.save({ summaryBackendInstanceId })}
      />
      <SettingRow
        label="Keep recording audio"
        help="When on, each Recording keeps audio alongside the transcript until its retention period ends, so you can share it with participants. Capture happens on this device."
      >
        <SlideToggle
          checked={isKeepingAudio}
          label={['Keep recording audio', 'Stop keeping recording audio']}
          waiting={isUnread}
          onChange={(keepAudio) => void meetings.save({ keepAudio })}
        />
      </SettingRow>
      <RetentionField
        // The field keeps typed text; only the stored value, once it is read, replaces it.
        key={settings ? 'read' : 'unread'}
        days={settings?.audioRetentionDays ?? 30}
        isUnread={isUnread}
        isKeepingAudio={isKeepingAudio}
        onSave={(audioRetentionDays) => meetings.save({ audioRetentionDays })}
      />
      {isSystemAudioBlocked && <SystemAudioWarning bridge={bridge} meetings={meetings} />}
      <SettingsNotice notice={notice} />
    </>
  )
}

interface SummaryBackendProps {
  /**
   * Undefined while the settings are unread and also when no backend has been stored.
   */
  chosenId?: string
  waiting: boolean
  /**
   * Called with a non-empty id; an empty selection is dropped before it gets here.
   */
  onChoose(instanceId: string): void
}

/** Which deployment reads the transcripts. */
function SummaryBackend({ chosenId, waiting, onChoose }: SummaryBackendProps) {
  const id = useId()
  // Takes the stored choice along with the roster, so the value and the options come from the same
  // calculation.
  const { value, options } = summaryBackends(useInstanceRoster().instances, chosenId)
  // With nothing to choose from, the whole row disappears instead of showing an empty list.
  if (options.length === 0) return null
  return (
    <SettingRow label="Summary backend" htmlFor={id} hasField>
      <Select
        id={id}
        aria-label="Automatic Recording Summary backend"
        value={value}
        waiting={waiting}
        options={options}
        onChange={(instanceId) => instanceId && onChoose(instanceId)}
      />
    </SettingRow>
  )
}

interface SystemAudioWarningProps {
  bridge: LoomwellBridge
  /**
   * The same controller as the panel's, so that a failed attempt and a dismissal act on the store
   * the panel reads.
   */
  meetings: MeetingSettingsController
}

/**
 * Mounted only while the store says that system audio is blocked. Dismissing it goes through the
 * controller, not through state in here.
 */
function SystemAudioWarning({ bridge, meetings }: SystemAudioWarningProps) {
  const [isOpening, setIsOpening] = useState(false)

  // Opens the system's own settings page for the permission. It does not grant anything or check
  // the result, so the warning is not removed here.
  async function openSettings() {
    setIsOpening(true)
    // The function is handed over without its object, so it must not depend on `this`. The second
    // argument is the message for a failure.
    await meetings.attempt(
      bridge.meetings.openSystemAudioSettings,
      'The system settings could not be opened.',
    )
    // Ends the loading state of the button once the attempt has resolved, so it can be pressed
    // again.
    setIsOpening(false)
  }

  return (
    <SettingsWarning
      title="Recording blocked — System Audio permission needed"
      text="Without it, the other participant's audio can't be captured, so the last recording attempt was refused rather than recording your mic only."
      dismiss={{
        label: 'Dismiss System Audio permission warning',
        onDismiss: meetings.dismissWarning,
      }}
    >
      <Button loading={isOpening} onClick={() => void openSettings()}>
        Open System Audio Settings
      </Button>
    </SettingsWarning>
  )
}
