/*
 * Wraps useListSaving for settings that hold one model: it writes, puts the returned selection
 * into the store, and then builds the notice.
 */
import type { AiModelSelection } from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import { useListSaving } from '@renderer/services/saving/useListSaving'
import type { Resource } from '@renderer/services/reading/useResource'
import type { AiSettings } from '../aiSettingsOf'

export const NO_MODEL = { provider_config_id: null, model: null }

/** Saves which model does one kind of work. */
export function useSelectionSaving<Selection extends AiModelSelection>(
  settings: AiSettings,
  subject: string,
  stored: Resource<Selection>,
) {
  const { save, isSaving } = useListSaving(subject, stored, settings.notices)

  /** Without `done` it says nothing, and nothing else depends on it. */
  function change(write: () => Promise<Selection>, done?: (saved: Selection) => string) {
    // Filled in during the write, because the text depends on the returned selection; save
    // receives a function so that it is read late.
    let message = ''
    const writeAndShow = async () => {
      const saved = await write()
      stored.replace(saved)
      if (!done) return
      message = done(saved)
      // Skipped without a message, as is the notice.
      settings.readAgain()
    }
    return save(writeAndShow, { done: () => message })
  }
  return { change, isSaving }
}
