import { IconButton, type IconButtonProps } from '@renderer/kit/controls/IconButton'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import './MessageActions.css'

export const WAIT_FOR_ANSWER = 'Wait for the current response to finish'

interface MessageActionProps extends IconButtonProps {
  name: string
  /** The name, where there is nothing more to say. */
  tooltip?: string
}

/** One of the small buttons under a message. */
export const MessageAction = ({ name, tooltip = name, ...button }: MessageActionProps) => (
  <Tooltip text={tooltip}>
    <IconButton {...button} variant="borderless" size="xs" aria-label={name} />
  </Tooltip>
)
