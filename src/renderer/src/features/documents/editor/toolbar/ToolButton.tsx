import { IconButton, type IconButtonProps } from '@renderer/kit/controls/IconButton'
import { Tooltip } from '@renderer/kit/controls/Tooltip'

interface ToolButtonProps extends Omit<IconButtonProps, 'variant' | 'size'> {
  label: string
  /** Absent for a button that is never on. */
  isOn?: boolean
}

/** A tool of the editor. Pressing it leaves focus and selection in the text. */
export const ToolButton = ({ label, isOn, ...attributes }: ToolButtonProps) => (
  <Tooltip text={label}>
    <IconButton
      variant="borderless"
      size="sm"
      aria-label={label}
      aria-pressed={isOn}
      onMouseDown={(event) => event.preventDefault()}
      {...attributes}
    />
  </Tooltip>
)
