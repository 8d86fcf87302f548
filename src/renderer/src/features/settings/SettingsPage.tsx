import { useEffect, useEffectEvent, useId, useState } from 'react'
import { useLocation } from 'react-router'
import '@renderer/kit/pages/PageSheet.css'
import { useConnection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import { sessionScopeKey } from '@renderer/services/session/scopeKeys'
import { useSettingsNavigation } from '@renderer/services/useSettingsNavigation'
import { sectionTabId, SettingsSidebar } from './frame/SettingsSidebar'
import { sectionAt } from './sections'
import './SettingsPage.css'
import { SpeechSettingsProvider } from './speech/SpeechSettingsProvider'

/** Nothing of one person's settings is ever shown to another. */
export function SettingsPage() {
  const connection = useConnection()
  return (
    <SpeechSettingsProvider>
      <Settings key={connection ? sessionScopeKey(connection.session) : ''} />
    </SpeechSettingsProvider>
  )
}

function Settings() {
  const { search } = useLocation()
  const { openSettings, closeSettings } = useSettingsNavigation()
  const version = useAppVersion()
  const panelId = useId()
  const section = sectionAt(search)
  useEscape(closeSettings)

  return (
    <section className="page-with-sheet settings-page" aria-label="Settings">
      <SettingsSidebar
        active={section}
        version={version}
        panelId={panelId}
        onChoose={openSettings}
        onClose={closeSettings}
      />
      <div
        key={section.id}
        id={panelId}
        className="page-sheet settings-panel"
        role="tabpanel"
        aria-labelledby={sectionTabId(panelId, section)}
      >
        <div className="settings-scroll">
          <div className="settings-column">
            <section.Panel />
          </div>
        </div>
      </div>
    </section>
  )
}

/** The web page has no version of its own. */
function useAppVersion() {
  const { bridge } = usePlatform()
  const [version, setVersion] = useState('0.1.0')
  useEffect(() => {
    bridge?.app
      .getVersion()
      .then(setVersion, (failure) => console.warn('Failed to read app version.', failure))
  }, [bridge])
  return version
}

/** A dialog or list over the settings handles Escape first. */
function useEscape(close: () => void) {
  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented) return
    // A held key was meant for the dialog that it has closed already.
    if (event.repeat || event.isComposing) return
    event.preventDefault()
    close()
  })
  useEffect(() => {
    const listen = (event: KeyboardEvent) => handleKey(event)
    document.addEventListener('keydown', listen)
    return () => document.removeEventListener('keydown', listen)
  }, [])
}
