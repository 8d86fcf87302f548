import { Check, Plus } from 'lucide-react'
import { useRef, useState } from 'react'
import type { PublicInstance } from '@shared/bridge'
import { BrandMark } from '@renderer/features/branding'
import {
  FloatingMenu,
  FloatingMenuItem,
  FloatingMenuSeparator,
} from '@renderer/kit/controls/FloatingMenu'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import { useInstanceRoster } from '@renderer/services/session/useInstanceRoster'
import { AddDeploymentModal } from './AddDeploymentModal'
import './InstanceSwitcher.css'

/** The deployment on screen, and the way to the person's others. On a web page there is only the one. */
export function InstanceSwitcher() {
  const roster = useInstanceRoster()
  const { instances, activeId, badgeMap } = roster
  const trigger = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  const [isAdding, setIsAdding] = useState(false)

  const active = instances.find(({ id }) => id === activeId) ?? instances[0]
  if (!active) return <BrandMark />

  const hasUnread = ({ id, unread }: PublicInstance) => Boolean(unread) || badgeMap.has(id)

  return (
    <>
      <Tooltip text={isOpen ? undefined : active.displayName} placement="right">
        <button
          ref={trigger}
          type="button"
          className="instance-switcher"
          aria-label="Switch deployment"
          aria-haspopup="menu"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          <BrandMark logoUrl={active.logoUrl} appName={active.displayName} />
        </button>
      </Tooltip>
      {isOpen && (
        <FloatingMenu
          label="Deployments"
          anchorRef={trigger}
          placement="beside"
          className="instance-menu"
          onClose={() => setIsOpen(false)}
        >
          {instances.map((instance) => (
            <InstanceItem
              key={instance.id}
              instance={instance}
              isActive={instance === active}
              hasUnread={hasUnread(instance)}
              onSelect={() => {
                if (instance.id !== activeId) roster.switch(instance.id).catch(logFailure)
              }}
            />
          ))}
          <FloatingMenuSeparator />
          <FloatingMenuItem icon={<Plus />} onSelect={() => setIsAdding(true)}>
            Add Deployment
          </FloatingMenuItem>
        </FloatingMenu>
      )}
      {isAdding && <AddDeploymentModal onClose={() => setIsAdding(false)} />}
    </>
  )
}

/** The person stays where they are, and sees that. */
const logFailure = (failure: unknown) =>
  console.error('[instances] Unable to switch the deployment.', failure)

interface InstanceItemProps {
  instance: PublicInstance
  isActive: boolean
  hasUnread: boolean
  onSelect(): void
}

const InstanceItem = ({
  instance: { displayName, logoUrl },
  isActive,
  hasUnread,
  onSelect,
}: InstanceItemProps) => (
  <FloatingMenuItem
    icon={<BrandMark logoUrl={logoUrl} appName={displayName} />}
    aria-current={isActive || undefined}
    title={displayName}
    onSelect={onSelect}
  >
    <span className="instance-name">{displayName}</span>
    {isActive && <Check />}
    {hasUnread && <span className="unread-dot" role="img" aria-label="Unread notifications" />}
  </FloatingMenuItem>
)
