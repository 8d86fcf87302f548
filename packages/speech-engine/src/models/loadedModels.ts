import type { Clock } from '@shared/time/clock'
import { SAMPLE_RATE } from '../audio/pcm'
import { createRecogniser, type Recogniser, type Utterance } from '../recogniser'
import type { Models } from './createModels'

/** Dictation never waits for a meeting: each has its own copy of a model. */
type Purpose = 'dictation' | 'meeting'

/** Models hear the first word better after a moment of silence. */
const LEAD = new Int16Array(SAMPLE_RATE / 4)

export interface LoadedModels {
  choose(purpose: Purpose, modelId: string): void
  /** Null: the best one there is. */
  chosen(purpose: Purpose): string | null
  /** Rejects when there is no model for this purpose. */
  ensure(purpose: Purpose): Promise<void>
  load(purpose: Purpose): Promise<void>
  /** Takes speech at once, however long the model takes to load. */
  utterance(purpose: Purpose): Utterance
  close(): void
}

export function createLoadedModels(models: Models, clock: Clock): LoadedModels {
  const choices = new Map<Purpose, string>()
  const recognisers = new Map<string, Recogniser>()

  /** A model that was chosen and is gone must not cost anybody their words. A meeting then takes that for dictation. */
  async function recogniserFor(purpose: Purpose): Promise<Recogniser> {
    const dictation = choices.get('dictation') ?? null
    const { id, files } = await models
      .filesOf(choices.get(purpose) ?? dictation)
      .catch(() => models.filesOf(dictation))
      .catch(() => models.filesOf(null))
    const key = `${purpose} ${id}`
    const recogniser = recognisers.get(key) ?? createRecogniser(files, clock)
    recognisers.set(key, recogniser)
    return recogniser
  }

  return {
    choose: (purpose, modelId) => void choices.set(purpose, modelId),
    chosen: (purpose) => choices.get(purpose) ?? null,
    ensure: async (purpose) => void (await recogniserFor(purpose)),
    load: async (purpose) => (await recogniserFor(purpose)).load(),

    utterance(purpose) {
      const begun = recogniserFor(purpose).then((recogniser) => recogniser.utterance())
      begun.catch(() => undefined)
      const pass = (action: (utterance: Utterance) => void) => void begun.then(action, () => {})
      pass((utterance) => utterance.feed(LEAD))
      return {
        feed: (pcm) => pass((utterance) => utterance.feed(pcm)),
        cancel: () => pass((utterance) => utterance.cancel()),
        partial: async () => (await begun).partial(),
        end: async () => (await begun).end(),
      }
    },

    close() {
      for (const recogniser of recognisers.values()) recogniser.close()
    },
  }
}
