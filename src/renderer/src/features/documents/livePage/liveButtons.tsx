import { Save, Zap, ZapOff } from 'lucide-react'
import { useStore } from 'zustand'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import type { SaveSession } from '../saving/saveSessionTypes'

interface SyncButtonProps {
  isLive: boolean
  /** The page has a part that people edit. */
  isCapturable: boolean
  canAuthor: boolean
  onToggle(): void
}

export function SyncButton({ isLive, isCapturable, canAuthor, onToggle }: SyncButtonProps) {
  const explanation = isCapturable
    ? `Auto-sync ${isLive ? 'on — click to turn off' : 'off — click to turn on'}`
    : 'Auto-sync requires a data-sync-root region'
  return (
    <Tooltip text={canAuthor ? explanation : 'Full control is required to change auto-sync'}>
      <IconButton
        variant="borderless"
        size="sm"
        aria-label={`Turn ${isLive ? 'off' : 'on'} auto-sync`}
        aria-pressed={isLive}
        disabled={!isCapturable || !canAuthor}
        onClick={onToggle}
      >
        {isLive ? <Zap /> : <ZapOff />}
      </IconButton>
    </Tooltip>
  )
}

interface SaveButtonProps {
  session: SaveSession
  isCapturable: boolean
}

export function SaveButton({ session, isCapturable }: SaveButtonProps) {
  const { isDirty, isSaving } = useStore(session.store)
  return (
    // An image that was pasted into any page may still have to be stored.
    <Tooltip text={isCapturable || isDirty ? 'Save now' : 'Save requires a data-sync-root region'}>
      <IconButton
        variant="borderless"
        size="sm"
        aria-label="Save now"
        disabled={!isDirty || isSaving}
        onClick={() => void session.save()}
      >
        <Save />
      </IconButton>
    </Tooltip>
  )
}
