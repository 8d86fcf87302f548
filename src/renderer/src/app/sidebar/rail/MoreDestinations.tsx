import { Ellipsis, Pin } from 'lucide-react'
import { FloatingMenuItem } from '@renderer/kit/controls/FloatingMenu'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { MenuButton } from '@renderer/kit/controls/MenuButton'
import { classNames } from '@renderer/kit/controls/classNames'
import { type Destination, destinationName } from './destinations'
import './MoreDestinations.css'

interface MoreDestinationsProps {
  destinations: readonly Destination[]
  /** The paths of those on the rail. */
  pins: readonly string[]
  /** The page on screen is none of those on the rail. */
  isActive: boolean
  onOpen(destination: Destination): void
  onTogglePin(path: string): void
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
      const { path, label, icon: Icon } = destination
      const isPinned = pins.includes(path)
      return (
        <div key={path} className="more-destination" role="none">
          <FloatingMenuItem
            icon={<Icon />}
            aria-label={destinationName(destination, 0)}
            onSelect={() => onOpen(destination)}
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
            onClick={() => onTogglePin(path)}
          >
            <Pin fill={isPinned ? 'currentColor' : 'none'} />
          </IconButton>
        </div>
      )
    })}
  </MenuButton>
)
