/*
 * Shows why the providers could not be read, with a button to read them again, and draws nothing
 * while there is no error. The wording depends on `unread`, so that a failed read after a
 * successful save is not taken for a failed save.
 */
import { useStore } from 'zustand'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { AiSettings } from './aiSettingsOf'

/** Says that the providers on screen may be older than what has just been saved. */
export function ProvidersFailure({ settings }: { settings: AiSettings }) {
  const { error, refreshing } = useStore(settings.providers.store)
  const { hasChange } = useStore(settings.unread)
  if (!error) return null
  const beginning = hasChange
    ? 'The change was saved, but providers could not be refreshed.'
    : 'Providers could not be refreshed.'
  return (
    <ReadFailure
      text={`${beginning} ${formatLoomwellError(error)}`}
      retry="Retry refresh"
      isRetrying={refreshing}
      onRetry={() => void settings.providers.refresh()}
    />
  )
}
