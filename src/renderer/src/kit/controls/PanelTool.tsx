import { IconButton, type IconButtonProps } from './IconButton'
import { Tooltip } from './Tooltip'

export interface PanelToolProps extends Omit<IconButtonProps, 'variant' | 'size' | 'title'> {
  label: string
  /** Where fewer words are enough for a person who sees the panel. */
  tooltip?: string
}

/** A button in the header of a panel. */
export function PanelTool({ label, tooltip = label, ...attributes }: PanelToolProps) {
  return (
    <Tooltip text={tooltip}>
      <IconButton {...attributes} variant="borderless" size="sm" aria-label={label} />
    </Tooltip>
  )
}
