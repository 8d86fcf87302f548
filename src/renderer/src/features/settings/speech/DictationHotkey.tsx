/*
 * Shows the switch and the shortcut for global dictation, with warnings about what the system
 * still has to allow. Local storage holds both values, and the component reads them on rendering
 * instead of keeping copies in state. A change is stored, then announced by a window event, which
 * also makes this component render again. The main process is told separately through the bridge,
 * and a failure there is only logged.
 */
import {
  type HotkeyConfig,
  type InputPermissions,
  type LoomwellBridge,
  MACOS_PRIVACY_PANES,
} from '@shared/bridge'
import { Button } from '@renderer/kit/controls/Button'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import { isMac } from '@renderer/kit/lib/isMac'
import { localValues } from '@renderer/kit/lib/storedValues'
import { whenPageCloses } from '@renderer/kit/lib/whenPageCloses'
import {
  DICTATION_CHANGED,
  loadDictationEnabled,
  loadDictationHotkey,
  saveDictationEnabled,
  saveDictationHotkey,
} from '@renderer/services/speech/speechSettings'
import { useEventCount } from '@renderer/services/reading/useEventCount'
import { useResource } from '@renderer/services/reading/useResource'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsWarning } from '@renderer/kit/settings/SettingsWarning'
import { HotkeyRecorder } from './HotkeyRecorder'
import { isPasteKey } from './hotkeyKeys'

type Bridge = Pick<LoomwellBridge, 'speech' | 'openExternal'>

/**
 * Call it after storing: listeners, this component among them, read the new value from storage.
 */
const tellOthers = () => window.dispatchEvent(new Event(DICTATION_CHANGED))

export function DictationHotkey({ bridge }: { bridge: Bridge }) {
  // The tray changes the switch, too. Both store it first and then send this event.
  const changes = useEventCount(DICTATION_CHANGED)
  // People come back from the system's settings and questions to this window.
  const returns = useEventCount('focus')
  // Adding the two counts gives a new revision when either event arrives, so permissions are
  // checked again after a change and on return from the system's settings.
  const { data: granted } = useResource(() => bridge.speech.checkInputPermissions(), {
    revision: changes + returns,
  })
  // Read on every render, so a change made from the tray shows up once its event has caused one.
  const isOn = loadDictationEnabled(localValues)
  const hotkey = loadDictationHotkey(localValues)

  function setOn(next: boolean) {
    saveDictationEnabled(localValues, next)
    // Not awaited: the switch moves at once, and the stored value stays even if the bridge refuses
    // it.
    void bridge.speech.setDictationEnabled(next).catch(warn)
    tellOthers()
  }
  const sendHotkey = (next: HotkeyConfig) => void bridge.speech.setHotkeyConfig(next).catch(warn)

  /** `pauseDictation` sends the new keys to the program when it ends. */
  function setKeys(keys: string[]) {
    // Only the keys are replaced; other fields of the stored hotkey are kept.
    saveDictationHotkey(localValues, { ...hotkey, keys })
    tellOthers()
  }
  // Sends the hotkey without keys, so that the old shortcut does not start dictation while a new
  // one is being pressed. The returned function ends the pause and must be called for the keys to
  // come back.
  function pauseDictation() {
    sendHotkey({ ...hotkey, keys: [] })
    // Reads storage again rather than using `hotkey` from this render, which would still hold the
    // old keys after `setKeys` has stored new ones.
    const resume = () => sendHotkey(loadDictationHotkey(localValues))
    // If the page closes in the middle of recording, the keys are sent all the same; otherwise the
    // program would be left without a shortcut.
    const stopWaiting = whenPageCloses(resume)
    return () => {
      // Stops the wait first, so that closing the page later does not send the keys once more.
      stopWaiting()
      resume()
    }
  }

  // While dictation is on, `lentKeys` from the permission check are shown in place of the stored
  // keys, if there are any. The paste warning goes by the stored keys in either case.
  return (
    <>
      <SettingRow label="Global dictation">
        <SlideToggle
          checked={isOn}
          label={['Enable global dictation', 'Disable global dictation']}
          onChange={setOn}
        />
      </SettingRow>
      <SettingRow label="Shortcut">
        <HotkeyRecorder
          value={(isOn && granted?.lentKeys) || hotkey.keys}
          isOff={!isOn}
          onChange={setKeys}
          pauseDictation={pauseDictation}
        />
      </SettingRow>
      {isPasteKey(hotkey.keys, isMac()) && (
        <SettingsWarning text="This shortcut overlaps the paste key — release fully before text inserts." />
      )}
      {granted && <MissingPermissions granted={granted} bridge={bridge} />}
    </>
  )
}

interface MissingPermissionsProps {
  granted: InputPermissions
  bridge: Pick<Bridge, 'openExternal'>
}

/** What the system has to allow first. */
function MissingPermissions({ granted, bridge: { openExternal } }: MissingPermissionsProps) {
  // Comes before the permission flags, because the macOS settings offered below are no help on
  // Wayland.
  if (granted.isWayland) {
    return (
      <SettingsWarning text="On Wayland the shortcut is heard only in programs that use X. To dictate everywhere, choose a session with Xorg when you log in." />
    )
  }
  // With one of the two missing, the warning appears with a button for that one only.
  if (granted.accessibility && granted.inputMonitoring) return null
  const open = (pane: string) => void openExternal(pane).catch(warn)
  return (
    <SettingsWarning
      title="System permissions required"
      text="Global dictation needs Accessibility and Input Monitoring access."
    >
      {!granted.accessibility && (
        <Button onClick={() => open(MACOS_PRIVACY_PANES.accessibility)}>
          Open Accessibility Settings
        </Button>
      )}
      {!granted.inputMonitoring && (
        <Button onClick={() => open(MACOS_PRIVACY_PANES.inputMonitoring)}>
          Open Input Monitoring Settings
        </Button>
      )}
    </SettingsWarning>
  )
}

/**
 * Declared last, yet usable above: the functions that name it run only after the whole module has
 * been evaluated.
 */
const warn = (failure: unknown) => console.warn('[speech] A setting was not taken.', failure)
