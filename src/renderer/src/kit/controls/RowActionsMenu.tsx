import { Ellipsis } from 'lucide-react'
import { useRef, useState } from 'react'
import { FloatingMenu, FloatingMenuItem } from './FloatingMenu'
import { IconButton } from './IconButton'

interface RowAction {
  label: string
  onSelect: () => void
  disabled?: boolean
  hidden?: boolean
  danger?: boolean
}

export interface RowActionsMenuProps {
  label: string
  actions: readonly RowAction[]
  disabled?: boolean
}

/** The ellipsis at the end of a table's row. */
export function RowActionsMenu({ label, actions, disabled = false }: RowActionsMenuProps) {
  const trigger = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  const visible = actions.filter((action) => !action.hidden)
  return (
    <>
      <IconButton
        ref={trigger}
        variant="borderless"
        size={28}
        aria-label={label}
        aria-expanded={isOpen}
        data-opens-actions
        title={label}
        disabled={disabled || visible.length === 0}
        onClick={() => setIsOpen(!isOpen)}
      >
        <Ellipsis />
      </IconButton>
      {isOpen && (
        <FloatingMenu
          label={label}
          role="group"
          anchorRef={trigger}
          onClose={() => setIsOpen(false)}
        >
          {visible.map((action) => (
            <FloatingMenuItem
              key={action.label}
              danger={action.danger}
              disabled={action.disabled}
              onSelect={action.onSelect}
            >
              {action.label}
            </FloatingMenuItem>
          ))}
        </FloatingMenu>
      )}
    </>
  )
}
