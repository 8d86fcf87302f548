import { Ellipsis, Pin } from 'lucide-react'
import { FloatingMenuItem } from '@renderer/kit/controls/FloatingMenu'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { MenuButton } from '@renderer/kit/controls/MenuButton'
import { classNames } from '@renderer/kit/controls/classNames'
import { type Destination, type DestinationId, destinationName } from './destinations'
import './MoreDestinations.css'

interface MoreDestinationsProps {
  destinations: readonly Destination[]
  pins: readonly DestinationId[]
  /** The page on screen is none of those on the rail. */
  isActive: boolean
  onOpen(id: DestinationId): void
  onTogglePin(id: DestinationId): void
}

/** Leads to every further page, and says which of them stand on the rail. */
export const MoreDestinations = ({
  destinations,
  pins,
  isActive,
  onOpen,
  onTogglePin,
}: MoreDestinationsProps) => (
  <MenuButton
    label="More destinations"
    tooltip="More"
    icon={<Ellipsis />}
    placement="beside"
    className={classNames('rail-button', isActive && 'rail-button--active')}
    menuClassName="more-destinations"
  >
    {destinations.map((destination) => {
      const { id, label, icon: Icon } = destination
      const isPinned = pins.includes(id)
      return (
        <div key={id} className="more-destination" role="none">
          <FloatingMenuItem
            icon={<Icon />}
            aria-label={destinationName(destination, 0)}
            onSelect={() => onOpen(id)}
          >
            {label}
          </FloatingMenuItem>
          <IconButton
            variant="borderless"
            size="xs"
            role="menuitemcheckbox"
            tabIndex={-1}
            aria-checked={isPinned}
            aria-label={`Pin ${label} to rail`}
            title={`${isPinned ? 'Unpin' : 'Pin'} ${label}`}
            onClick={() => onTogglePin(id)}
          >
            <Pin fill={isPinned ? 'currentColor' : 'none'} />
          </IconButton>
        </div>
      )
    })}
  </MenuButton>
)
