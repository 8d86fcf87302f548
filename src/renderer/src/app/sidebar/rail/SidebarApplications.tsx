import type { PinnedApplication } from '@renderer/features/documents'
import { useInboxUnread } from '@renderer/features/inbox'
import { useIsRecording } from '@renderer/features/recordings'
import type { WorkspacePage } from '@renderer/services/workspace/workspacePage'
import { InstanceSwitcher } from '../deployments/InstanceSwitcher'
import { BLUEPRINTS, type Destination, DESTINATIONS, destinationName } from './destinations'
import { MoreDestinations } from './MoreDestinations'
import { PinnedApplicationButton } from './PinnedApplicationButton'
import { RailButton } from './RailButton'
import { useRailPins } from './railPins'
import './SidebarApplications.css'

interface SidebarApplicationsProps {
  pages: readonly WorkspacePage[]
  blueprintsConnected: boolean
  /** The path of the page on screen; null on settings and administration. */
  activePage: string | null
  activeApplicationId: string | null
  applications: readonly PinnedApplication[]
  onSelectPage(path: string): void
  onOpenBlueprints(): void
  onOpenApplication(application: PinnedApplication): void
  onRemoveApplication(id: string): void
}

/** The rail at the window's edge: deployments, pages, and the documents that the person keeps there. */
export function SidebarApplications({
  pages,
  blueprintsConnected,
  activePage,
  activeApplicationId,
  applications,
  onSelectPage,
  onOpenBlueprints,
  onOpenApplication,
  onRemoveApplication,
}: SidebarApplicationsProps) {
  const { unreadCount } = useInboxUnread()
  const available = DESTINATIONS.filter((destination) =>
    destination === BLUEPRINTS
      ? blueprintsConnected
      : pages.some(({ path }) => path === destination.path),
  )
  const { pins, togglePin } = useRailPins()
  const isRecording = useIsRecording()
  // Nobody is recorded without a sign of it, whatever stands on the rail.
  const isMarked = (path: string) => path === 'recordings' && isRecording
  const pinned = available.filter(({ path }) => pins.includes(path) || isMarked(path))
  const extraPins = pinned.filter(({ rail }) => rail === 'when-pinned')
  const isShown = (path: string) => activeApplicationId === null && path === activePage

  const open = (destination: Destination) =>
    destination === BLUEPRINTS ? onOpenBlueprints() : onSelectPage(destination.path)

  const renderDestination = (destination: Destination) => {
    const { path, label, icon: Icon } = destination
    return (
      <RailButton
        key={path}
        tooltip={isMarked(path) ? `${label}: recording a meeting` : label}
        label={`${destinationName(destination, unreadCount)}${isMarked(path) ? ', recording a meeting' : ''}`}
        isActive={destination === BLUEPRINTS ? undefined : isShown(path)}
        onClick={() => open(destination)}
      >
        <Icon />
        {path === 'inbox' && unreadCount > 0 && <span className="unread-dot" />}
        {isMarked(path) && <span className="unread-dot recording-dot" />}
      </RailButton>
    )
  }

  return (
    <nav className="application-rail" aria-label="Application Rail">
      <InstanceSwitcher />
      <hr />
      {pinned.filter(({ rail }) => rail !== 'when-pinned').map(renderDestination)}
      <MoreDestinations
        destinations={available.filter(({ rail }) => rail !== 'always')}
        pins={pins}
        isActive={activePage !== null && !pins.includes(activePage) && isShown(activePage)}
        onOpen={open}
        onTogglePin={togglePin}
      />
      {extraPins.length + applications.length > 0 && <hr />}
      {extraPins.map(renderDestination)}
      {applications.map((application) => (
        <PinnedApplicationButton
          key={application.id}
          application={application}
          isActive={application.id === activeApplicationId}
          onOpen={() => onOpenApplication(application)}
          onRemove={() => onRemoveApplication(application.id)}
        />
      ))}
    </nav>
  )
}
