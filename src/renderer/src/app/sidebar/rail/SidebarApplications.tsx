import type { PinnedApplication } from '@renderer/features/documents'
import { useWorkflowCapability } from '@renderer/services/session/workflowCapabilities'
import { InstanceSwitcher } from '../deployments/InstanceSwitcher'
import type { SidebarPage } from '../sidebarPage'
import { type Destination, type DestinationId, DESTINATIONS, destinationName } from './destinations'
import { MoreDestinations } from './MoreDestinations'
import { PinnedApplicationButton } from './PinnedApplicationButton'
import { RailButton } from './RailButton'
import { isDefaultPin, isFixedPin, useRailPins } from './railPins'
import './SidebarApplications.css'

interface SidebarApplicationsProps {
  calendarConnected: boolean
  blueprintsConnected: boolean
  notificationUnreadCount: number
  /** Null on settings and administration. */
  activePage: SidebarPage | null
  activeApplicationId: string | null
  applications: readonly PinnedApplication[]
  onSelectPage(page: SidebarPage): void
  onOpenBlueprints(): void
  onOpenApplication(application: PinnedApplication): void
  onRemoveApplication(id: string): void
}

/** The rail at the window's edge: deployments, pages, and the documents that the person keeps there. */
export function SidebarApplications({
  calendarConnected,
  blueprintsConnected,
  notificationUnreadCount,
  activePage,
  activeApplicationId,
  applications,
  onSelectPage,
  onOpenBlueprints,
  onOpenApplication,
  onRemoveApplication,
}: SidebarApplicationsProps) {
  const workflowsEnabled = useWorkflowCapability()
  const { pins, togglePin } = useRailPins()
  const isAvailable: Partial<Record<DestinationId, boolean>> = {
    calendar: calendarConnected,
    workflows: workflowsEnabled === true,
    blueprints: blueprintsConnected,
  }
  const available = DESTINATIONS.filter(({ id }) => isAvailable[id] ?? true)
  const pinned = available.filter(({ id }) => pins.includes(id))
  const extraPins = pinned.filter(({ id }) => !isDefaultPin(id))
  const isShown = (id: DestinationId) => activeApplicationId === null && id === activePage

  const open = (id: DestinationId) => (id === 'blueprints' ? onOpenBlueprints() : onSelectPage(id))

  const renderDestination = (destination: Destination) => {
    const { id, label, icon: Icon } = destination
    return (
      <RailButton
        key={id}
        tooltip={label}
        label={destinationName(destination, notificationUnreadCount)}
        isActive={id === 'blueprints' ? undefined : isShown(id)}
        onClick={() => open(id)}
      >
        <Icon />
        {id === 'inbox' && notificationUnreadCount > 0 && <span className="unread-dot" />}
      </RailButton>
    )
  }

  return (
    <nav className="application-rail" aria-label="Application Rail">
      <InstanceSwitcher />
      <hr />
      {pinned.filter(({ id }) => isDefaultPin(id)).map(renderDestination)}
      <MoreDestinations
        destinations={available.filter(({ id }) => !isFixedPin(id))}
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
