/*
 * Shows the administration of the connected deployment inside the settings frame. The page first
 * makes sure that there is a connection to show, then provides the changes of access and the
 * places, and below them picks a section from the address and the rights last known. A change of
 * access that is unresolved, or whose outcome is unread, can put the recovery panel in place of
 * the section. Changing the section also drops unconfirmed edits of Roles and a review still being
 * prepared.
 */
import { useEffect, useRef, useState } from 'react'
import { useAccess } from '@renderer/features/access'
import { Button } from '@renderer/kit/controls/Button'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import { useLocation } from '@renderer/kit/router/Router'
import { SettingsFrame } from '@renderer/kit/settings/SettingsFrame'
import { SettingsWarning } from '@renderer/kit/settings/SettingsWarning'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { sessionScopeKey } from '@renderer/services/session/scopeKeys'
import { SettingsPanel } from '@renderer/services/workspace/SettingsPanel'
import { useAppVersion } from '@renderer/services/workspace/useAppVersion'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import {
  AccessChangesProvider,
  useAccessChanges,
  useAccessChangesState,
} from './access/accessChangesContext'
import { accessChangesOf } from './access/createAccessChanges'
import { AccessPlacesProvider, createAccessPlaces, useAccessPlaces } from './access/places'
import { AccessRecoveryPanel } from './access/recovery/AccessRecoveryPanel'
import { AccessReviewDialog } from './access/review/AccessReviewDialog'
import './AdministrationPage.css'
import { type KnownAccess, KnownAccessProvider, useLastKnownAccess } from './knownAccess'
import { type AdministrationSection, type OfferedSections, sectionsFor } from './sections'
import { useHeldPresses } from './useHeldPresses'

/** Nothing of one deployment's administration is ever shown for another. */
export function AdministrationPage() {
  const connection = useConnection()
  const { closeSettings, isOfOther } = useSettingsNavigation()
  // Closing waits for the effect, as it must not happen during a render; until then the page
  // renders nothing.
  useEffect(() => {
    if (isOfOther) closeSettings()
  }, [isOfOther, closeSettings])
  if (!connection || isOfOther) return null
  // With another session scope the key changes, so React discards the whole subtree and its state
  // instead of reusing it.
  return <Administration key={sessionScopeKey(connection.session)} connection={connection} />
}

function Administration({ connection }: { connection: Connection }) {
  const { refreshAccessProfile } = useAccess()
  const changes = accessChangesOf(connection)
  // The function that attend returns runs as the cleanup. Once nobody attends, the end of a
  // running change is told by a toast.
  useEffect(() => changes.attend(refreshAccessProfile), [changes, refreshAccessProfile])
  // Made once for each mounting, so the places outlast a switch of section, but not the page.
  const [places] = useState(createAccessPlaces)
  return (
    <AccessChangesProvider value={changes}>
      <AccessPlacesProvider value={places}>
        <Sections />
      </AccessPlacesProvider>
      <AccessReviewDialog />
    </AccessChangesProvider>
  )
}

function Sections() {
  const { search } = useLocation()
  const { openAdministration, closeSettings } = useSettingsNavigation()
  const version = useAppVersion()
  const access = useLastKnownAccess()
  // Without mayOpen no section is offered, and AccessStatus has to explain the empty page.
  const offered = access?.rights.mayOpen ? sectionsFor(access.rights) : NOTHING
  const section = sectionAt(search, offered)
  useRoleEditsOnlyIn(section?.id)
  usePreparationOnlyIn(section?.id)
  // A section that is part of another one marks that other one as active in the frame.
  const entryId = section?.partOf ?? section?.id
  const hasOutcome = useAccessChangesState(({ outcome }) => outcome !== null)
  const isUnresolved = useAccessChangesState((state) => state.isUnresolved)
  /** Perhaps by the very change: then no section is left that would tell them what became of it. */
  const hasLostAccess = access?.profile && !offered.all.some(({ changesAccess }) => changesAccess)
  // An outcome has to be read first, whichever section is open. An unresolved change replaces only
  // a section that changes access itself. In any other section this stays false, and people who
  // lost access see the recovery panel above the section instead.
  const isRecovering =
    hasOutcome || (isUnresolved && (section ? section.changesAccess : hasLostAccess))

  return (
    <SettingsFrame
      title="Admin settings"
      groups={offered.groups}
      active={offered.all.find(({ id }) => id === entryId) ?? null}
      footer={`v${version}`}
      isFull={section?.isFull && !isRecovering}
      onChoose={openAdministration}
      onClose={closeSettings}
    >
      {isRecovering ? (
        <AccessRecoveryPanel />
      ) : (
        <>
          {isUnresolved && hasLostAccess && <AccessRecoveryPanel />}
          <AccessStatus access={access} hasSection={section !== undefined} />
          {access && section && <SectionPanel access={access} section={section} />}
        </>
      )}
    </SettingsFrame>
  )
}

const NOTHING: OfferedSections = { groups: [], all: [] }

/** The section that the address names, if it is offered, else the first one. */
const sectionAt = (search: string, { all }: OfferedSections): AdministrationSection | undefined => {
  const address = new URLSearchParams(search)
  // Whoever comes back from authorizing an application wants to know how that went.
  const name = address.has('workspaceAppOAuth') ? 'workspace-apps' : address.get('section')
  // A name that is missing, unknown or not offered leads to the first section; if nothing is
  // offered, the result is undefined.
  return all.find(({ id }) => id === name) ?? all[0]
}

interface SectionPanelProps {
  access: KnownAccess
  section: AdministrationSection
}

function SectionPanel({ access, section }: SectionPanelProps) {
  const { accessProfile } = useAccess()
  // It is attached as onClickCapture, so it gets a click before the controls inside the section
  // do.
  const holdPress = useHeldPresses(accessProfile.kind === 'loading')
  const place = useRef<HTMLDivElement>(null)
  // A section may be opened by a button of another one, which goes with it.
  useEffect(() => recoverFocus(place.current), [section.id])
  return (
    <KnownAccessProvider value={access}>
      <div ref={place} className="administration-section" tabIndex={-1} onClickCapture={holdPress}>
        <SettingsPanel key={section.id} section={section} />
      </div>
    </KnownAccessProvider>
  )
}

interface AccessStatusProps {
  access: KnownAccess | null
  hasSection: boolean
}

/** Says why there is nothing to administrate, or why nothing can be changed for a while. */
function AccessStatus({ access, hasSection }: AccessStatusProps) {
  const { accessProfile, refreshAccessProfile } = useAccess()
  // This is asked before access is looked at, because rights known from earlier may still show a
  // section below the warning.
  if (accessProfile.kind === 'unavailable') {
    return (
      <div className="administration-status">
        <SettingsWarning
          title="Admin access unavailable"
          text="Current access could not be verified. Existing Admin controls are not available until the Deployment responds."
        >
          <Button size="sm" onClick={refreshAccessProfile}>
            Retry
          </Button>
        </SettingsWarning>
      </div>
    )
  }
  if (!access) return <WaitingCard>Checking current access…</WaitingCard>
  if (hasSection) return null
  return (
    <div className="administration-status">
      <h2>Admin access required</h2>
      <p>Your current capabilities do not include an Admin section.</p>
    </div>
  )
}

/** What somebody has changed of a Role and not confirmed is gone once they leave the Roles. */
function useRoleEditsOnlyIn(sectionId: string | undefined) {
  const { roles } = useAccessPlaces()
  useEffect(() => {
    // No section at all counts as another one, so the edits also go when the Roles are no longer
    // offered.
    if (sectionId !== 'access-roles') roles.setState({ edits: null })
  }, [roles, sectionId])
}

/** The review of a change never opens over another section than the one where somebody asked for it. */
function usePreparationOnlyIn(sectionId: string | undefined) {
  const { cancel, store } = useAccessChanges()
  // The work is in the cleanup, which runs when the section changes and when the page goes.
  // sectionId is a dependency only to bring that about. isPreparing is read from the store at that
  // moment, because the value from the last render could be out of date.
  useEffect(
    () => () => {
      if (store.getState().isPreparing) cancel()
    },
    [cancel, store, sectionId],
  )
}
