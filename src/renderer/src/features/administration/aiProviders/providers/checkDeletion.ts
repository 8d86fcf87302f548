/*
 * Finds out which model settings still point to a provider, so that people can be told before it
 * is deleted. Four settings are read at the same time, and each answer is sorted by its name into
 * affected or unverifiable. A failed or slow read does not fail the whole check; it is reported as
 * a sentence instead.
 */
import { withTimeLimit } from '@shared/async/timeLimit'
import type { Clock } from '@shared/time/clock'
import type {
  AiModelSelection,
  ModelChoiceSettings,
} from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import { isNotOffered } from '@renderer/services/loomwell/transport'
import type { AiSettings } from '../aiSettingsOf'

/**
 * For each read. As they run side by side, four silent ones take about ten seconds together, not
 * forty.
 */
const CHECK_LIMIT_MS = 10_000

/** All that the selection of models works with. */
export const modelsOf = ({ choices, router, provider_config_id }: ModelChoiceSettings) => [
  ...choices,
  ...(router?.kind === 'model' ? [router] : [{ provider_config_id, model: null }]),
]

/** What nobody can use any more without a provider. */
export interface DeleteImpact {
  affected: string[]
  /** Sentences about what could not be read. */
  unverifiable: string[]
}

/** Asks the deployment which settings use a provider now. */
export async function checkDeletion(
  { client, modelChoiceApi }: Pick<AiSettings, 'client' | 'modelChoiceApi'>,
  providerId: string,
  clock: Clock,
): Promise<DeleteImpact> {
  const readChoices = () =>
    modelChoiceApi.getSettings().then(modelsOf, (failure: unknown) => {
      // An older deployment has no such setting.
      if (isNotOffered(failure)) return []
      // Other failures must stay rejections, or the setting would pass for one that does not use
      // the provider.
      throw failure
    })
  // The client's methods are passed without their object, so they must work without `this`.
  const checks: [name: string, read: () => Promise<AiModelSelection | AiModelSelection[]>][] = [
    ['AI General Chat', client.getAiDefaultModelSettings],
    ['Auto approve', client.getAiAutoReviewSettings],
    ['Image Model', client.getAiImageModelSettings],
    ['Automatic model selection', readChoices],
  ]
  const answers = await Promise.allSettled(
    checks.map(([, read]) => withTimeLimit(clock, CHECK_LIMIT_MS, read)),
  )
  // Answers keep the order of `checks`, so the index joins a name to its answer.
  const namesWhere = (isMeant: (answer: (typeof answers)[number]) => boolean) =>
    checks.flatMap(([name], index) => {
      const answer = answers[index]
      return answer && isMeant(answer) ? [name] : []
    })
  // A read gives one selection or several; `flat` makes a list of both. One match is enough, so a
  // setting is named once even if three of its choices use the provider.
  return {
    affected: namesWhere(
      (answer) =>
        answer.status === 'fulfilled' &&
        [answer.value].flat().some((chosen) => chosen.provider_config_id === providerId),
    ),
    unverifiable: namesWhere(({ status }) => status === 'rejected').map(
      (name) => `${name} settings could not be verified`,
    ),
  }
}
