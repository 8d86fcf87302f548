/*
 * Subscribes to the five model settings and returns a lookup from a model to the names of the
 * settings that use it. The lookup sees the values of the render that made it.
 */
import { useStore } from 'zustand'
import type { AiSettings } from '../aiSettingsOf'
import { modelsOf } from './checkDeletion'

/** Returns which settings use a model of the provider, as far as they have been read. */
export function useModelUses(settings: AiSettings, providerId: string) {
  const { data: chat } = useStore(settings.chat.store)
  const { data: review } = useStore(settings.review.store)
  const { data: image } = useStore(settings.image.store)
  const { data: small } = useStore(settings.small.store)
  const { data: choice } = useStore(settings.choice.store)
  const uses = [
    { name: 'AI General Chat', models: [chat] },
    { name: 'Auto approve', models: [review] },
    { name: 'Image Model', models: [image] },
    { name: 'Small Model', models: [small] },
    { name: 'Automatic model selection', models: choice ? modelsOf(choice) : [] },
  ]
  // Both provider and model must match, since two providers may offer the same model name.
  // Settings not read yet are null and match nothing.
  return (model: string): string[] =>
    uses
      .filter(({ models }) =>
        models.some((each) => each?.provider_config_id === providerId && each.model === model),
      )
      .map(({ name }) => name)
}
