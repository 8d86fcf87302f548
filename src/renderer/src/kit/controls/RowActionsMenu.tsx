/*
 * Shows an icon button that opens a floating list of actions and closes it again. Whether it is
 * open is state kept here, while the menu gets the trigger as its anchor and reports back through
 * `onClose`. An action's own `disabled` and `waiting` go to its item, those of the component to
 * the trigger.
 */
import { Ellipsis } from 'lucide-react'
import { useRef, useState } from 'react'
import type { Pressable } from './pressable'
import { FloatingMenu, FloatingMenuItem } from './FloatingMenu'
import { IconButton } from './IconButton'

interface RowAction extends Pressable {
  /**
   * Also the React key of the item, so no two visible actions may share it.
   */
  label: string
  onSelect: () => void
  hidden?: boolean
  danger?: boolean
}

export interface RowActionsMenuProps extends Pressable {
  label: string
  actions: readonly RowAction[]
}

/** The ellipsis at the end of a table's row. */
export function RowActionsMenu({ label, actions, disabled, waiting }: RowActionsMenuProps) {
  const trigger = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  // Counted as well as drawn: with none left, the trigger is disabled and gets a sentence with the
  // reason in place of `true`. A truthy `disabled` from the caller takes precedence over that
  // sentence.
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
        disabled={disabled || (visible.length === 0 && 'There is nothing to do here.')}
        waiting={waiting}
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
              waiting={action.waiting}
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
