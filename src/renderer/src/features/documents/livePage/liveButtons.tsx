import { Zap, ZapOff } from 'lucide-react'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Tooltip } from '@renderer/kit/controls/Tooltip'

interface SyncButtonProps {
  isLive: boolean
  /** The page has a part that people edit. */
  isCapturable: boolean
  canAuthor: boolean
  onToggle(): void
}

export function SyncButton({ isLive, isCapturable, canAuthor, onToggle }: SyncButtonProps) {
  const refusal = canAuthor
    ? !isCapturable && 'Auto-sync requires a data-sync-root region'
    : 'Full control is required to change auto-sync'
  return (
    <Tooltip text={`Auto-sync ${isLive ? 'on — click to turn off' : 'off — click to turn on'}`}>
      <IconButton
        variant="borderless"
        size="sm"
        aria-label={`Turn ${isLive ? 'off' : 'on'} auto-sync`}
        aria-pressed={isLive}
        disabled={refusal}
        onClick={onToggle}
      >
        {isLive ? <Zap /> : <ZapOff />}
      </IconButton>
    </Tooltip>
  )
}
