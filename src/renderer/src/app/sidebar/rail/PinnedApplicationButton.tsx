import { Trash2 } from 'lucide-react'
import { type MouseEvent, useRef, useState } from 'react'
import { FloatingMenu, FloatingMenuItem } from '@renderer/kit/controls/FloatingMenu'
import { usesTouch } from '@renderer/kit/lib/usesTouch'
import { type PinnedApplication, SidebarApplicationIcon } from '@renderer/features/documents'
import { RailButton } from './RailButton'

/** How far from the pointer the menu stands, so that no entry lies under it. */
const MENU_OFFSET = 8

interface PinnedApplicationButtonProps {
  application: PinnedApplication
  isActive: boolean
  onOpen(): void
  onRemove(): void
}

export function PinnedApplicationButton({
  application: { title, icon },
  isActive,
  onOpen,
  onRemove,
}: PinnedApplicationButtonProps) {
  const button = useRef<HTMLButtonElement>(null)
  const [menuAt, setMenuAt] = useState<{ x: number; y: number } | null>(null)

  function openMenu(event: MouseEvent) {
    event.preventDefault()
    setMenuAt({ x: event.clientX + MENU_OFFSET, y: event.clientY })
  }
  /** Fingers have no secondary click: they open the menu of the application that is open already. */
  function press(event: MouseEvent) {
    if (isActive && usesTouch()) openMenu(event)
    else onOpen()
  }

  return (
    <>
      <RailButton
        ref={button}
        tooltip={title}
        label={`Open ${title}`}
        isActive={isActive}
        onClick={press}
        onContextMenu={openMenu}
      >
        <SidebarApplicationIcon icon={icon} />
      </RailButton>
      {menuAt && (
        <FloatingMenu
          label={`${title} actions`}
          anchorRef={button}
          at={menuAt}
          placement="beside"
          onClose={() => setMenuAt(null)}
        >
          <FloatingMenuItem icon={<Trash2 />} danger onSelect={onRemove}>
            Delete
          </FloatingMenuItem>
        </FloatingMenu>
      )}
    </>
  )
}
