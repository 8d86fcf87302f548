/*
 * Sets the text size and whether the app starts at login, both matters of this device and not of
 * the account. A text size takes effect at once and is then stored, while the startup switch shows
 * what the system reports after a change. Both write to one notice, which is cleared when a new
 * change begins, so an old error does not outlive the next attempt. In a browser there is no
 * bridge: the size still works and the startup switch is disabled.
 */
import { useEffect, useState } from 'react'
import { SegmentedControl } from '@renderer/kit/controls/SegmentedControl'
import { SavedToggle } from '@renderer/kit/settings/SavedToggle'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { type Notice, SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import { usePlatform } from '@renderer/services/session/platform'
import {
  applyFontSize,
  type FontSize,
  getStoredFontSize,
  storeFontSize,
} from '@renderer/services/workspace/textSize'
import './GeneralSettings.css'

/**
 * Each option shows the same letter T, told apart by its class, so the spoken names "S", "M" and
 * "L" are what distinguishes them for a screen reader.
 */
const SIZES = (['s', 'm', 'l'] as const).map((value) => ({
  value,
  ariaLabel: value.toUpperCase(),
  label: <span className={`text-size text-size--${value}`}>T</span>,
}))

export function GeneralSettingsPanel() {
  const { bridge } = usePlatform()
  // The function itself is passed, so storage is read at mount and not on every render.
  const [fontSize, setFontSize] = useState(getStoredFontSize)
  const [notice, setNotice] = useState<Notice | null>(null)
  const tellError = (message: string) => setNotice({ kind: 'error', message })

  // Applies first and stores last. If storing fails, the new size stays in effect and the notice
  // says that it was not kept.
  function chooseSize(size: FontSize) {
    setNotice(null)
    setFontSize(size)
    applyFontSize(size, bridge?.app)
    if (!storeFontSize(size)) tellError('Font size changed, but could not be saved on this device.')
  }

  return (
    <>
      <SettingsGroup isFirst title="Appearance" caption="Choose your text size.">
        <SettingRow label="Font size">
          <SegmentedControl
            ariaLabel="Font size"
            appearance="joined"
            options={SIZES}
            value={fontSize}
            onChange={chooseSize}
          />
        </SettingRow>
      </SettingsGroup>
      <SettingsGroup title="Startup">
        <LaunchAtLogin onBegin={() => setNotice(null)} onError={tellError} />
      </SettingsGroup>
      <SettingsNotice notice={notice} />
    </>
  )
}

/**
 * Has its own state but no notice; it reports through the callbacks so that its errors share the
 * panel's notice.
 */
function LaunchAtLogin({ onBegin, onError }: { onBegin(): void; onError(message: string): void }) {
  const app = usePlatform().bridge?.app
  // Off until the system has answered, and it stays off if reading fails, which is only logged.
  const [isOn, setIsOn] = useState(false)

  useEffect(() => {
    app
      ?.getLaunchAtLogin()
      .then(setIsOn, (failure) => console.warn('Failed to read launch-at-login setting.', failure))
  }, [app])

  // Catches its own failures, so the promise given to the toggle resolves either way and errors
  // reach the user through `onError`.
  async function change(wanted: boolean) {
    if (!app) return
    onBegin()
    try {
      await app.setLaunchAtLogin(wanted)
      // Not every system, and no build in development, lets itself be told.
      const holds = await app.getLaunchAtLogin()
      // Takes what the system says over what was asked for. If true was wanted and false is read
      // back, the switch remains off and the error appears, though nothing was thrown.
      setIsOn(holds)
      if (holds !== wanted) onError('Could not update the startup setting.')
    } catch (failure) {
      // `isOn` is left as it was, since it is not known whether the change took hold.
      console.error('Failed to update launch-at-login setting.', failure)
      onError('Could not update the startup setting.')
    }
  }

  return (
    <SettingRow
      label="Launch at startup"
      help={app ? 'Open Loomwell when you sign in.' : 'Available in the desktop app.'}
    >
      <SavedToggle
        label="Launch Loomwell at startup"
        checked={isOn}
        disabled={!app && 'Available in the desktop app.'}
        onSave={change}
      />
    </SettingRow>
  )
}
