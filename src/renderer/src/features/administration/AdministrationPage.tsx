import { ShieldCheck } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useLocation } from 'react-router'
import {
  type AdministrationRights,
  administrationRights,
  useAccess,
} from '@renderer/features/access'
import { Button } from '@renderer/kit/controls/Button'
import { ComingPage } from '@renderer/kit/pages/ComingPage'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import { SettingsFrame } from '@renderer/kit/settings/SettingsFrame'
import { SettingsWarning } from '@renderer/kit/settings/SettingsWarning'
import { useConnection } from '@renderer/services/session/connection'
import { useCurrentUser } from '@renderer/services/session/currentUser'
import { sessionScopeKey } from '@renderer/services/session/scopeKeys'
import { useInstanceRoster } from '@renderer/services/session/useInstanceRoster'
import { SettingsPanel } from '@renderer/services/SettingsPanel'
import { useAppVersion } from '@renderer/services/useAppVersion'
import { useSettingsNavigation } from '@renderer/services/useSettingsNavigation'
import { type AdministrationSection, type OfferedSections, sectionsFor } from './sections'

/** Nothing of one deployment's administration is ever shown for another. */
export function AdministrationPage() {
  const connection = useConnection()
  const { closeSettings } = useSettingsNavigation()
  useClosingOnSwitch(closeSettings)
  return <Administration key={connection ? sessionScopeKey(connection.session) : ''} />
}

function Administration() {
  const { search } = useLocation()
  const { openAdministration, closeSettings } = useSettingsNavigation()
  const version = useAppVersion()
  const rights = useKnownRights()
  const offered = rights?.mayOpen ? sectionsFor(rights) : NOTHING
  const section = sectionAt(search, offered)
  const entryId = section?.partOf ?? section?.id

  return (
    <SettingsFrame
      title="Admin settings"
      groups={offered.groups}
      active={offered.all.find(({ id }) => id === entryId) ?? null}
      footer={`v${version}`}
      onChoose={openAdministration}
      onClose={closeSettings}
    >
      <AccessStatus rights={rights} />
      {section && <SettingsPanel key={section.id} section={section} />}
      {rights?.mayOpen && !section && <ComingAdministration />}
    </SettingsFrame>
  )
}

const ComingAdministration = () => (
  <ComingPage
    icon={ShieldCheck}
    title="Administration"
    promise="Who may do what in this workspace, and which services it uses."
  />
)

const NOTHING: OfferedSections = { groups: [], all: [] }

/** The section that the address names, if it is offered, else the first one. */
const sectionAt = (search: string, { all }: OfferedSections): AdministrationSection | undefined => {
  const name = new URLSearchParams(search).get('section')
  return all.find(({ id }) => id === name) ?? all[0]
}

/** Whoever works here goes on with the rights that they had until the deployment has told the new ones. */
function useKnownRights(): AdministrationRights | null {
  const { accessProfile } = useAccess()
  const role = useCurrentUser()?.role
  const [known, setKnown] = useState(accessProfile)
  const isKnown = accessProfile.kind !== 'loading' && accessProfile.kind !== 'unavailable'
  if (isKnown && known !== accessProfile) setKnown(accessProfile)
  return administrationRights(isKnown ? accessProfile : known, role)
}

/** Says why there is nothing to administrate, or why nothing can be changed for a while. */
function AccessStatus({ rights }: { rights: AdministrationRights | null }) {
  const { accessProfile, refreshAccessProfile } = useAccess()
  if (accessProfile.kind === 'unavailable') {
    return (
      <SettingsWarning
        title="Admin access unavailable"
        text="Current access could not be verified. Existing Admin controls are not available until the Deployment responds."
      >
        <Button size="sm" onClick={refreshAccessProfile}>
          Retry
        </Button>
      </SettingsWarning>
    )
  }
  if (!rights) return <WaitingCard>Checking current access…</WaitingCard>
  if (rights.mayOpen) return null
  return (
    <>
      <h2>Admin access required</h2>
      <p>Your current capabilities do not include an Admin section.</p>
    </>
  )
}

/** What is open belongs to the deployment that the window showed when it was opened. */
function useClosingOnSwitch(close: () => void) {
  const { activeId } = useInstanceRoster()
  const openedAt = useRef(activeId)
  useEffect(() => {
    openedAt.current ??= activeId
    if (activeId && activeId !== openedAt.current) close()
  }, [activeId, close])
}
