import { useState } from 'react'
import type { AiModelSelection } from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import { modelKey, type ModelOption } from '../modelOptions'

export interface ModelDraft {
  /** What the chooser shows: undefined where the saved model cannot be used. */
  shown: ModelOption | undefined
  isChanged: boolean
  choose(key: string): void
}

/** What somebody has chosen and not saved yet. It is dropped when something else has been saved. */
export function useModelDraft(
  options: readonly ModelOption[],
  saved: AiModelSelection | null,
): ModelDraft {
  const savedKey = saved ? modelKey(saved) : ''
  const [draft, setDraft] = useState({ insteadOf: savedKey, key: savedKey })
  const key = draft.insteadOf === savedKey ? draft.key : savedKey
  const shown = options.find(({ value }) => value === key)
  return {
    shown,
    isChanged: shown !== undefined && key !== savedKey,
    choose: (chosen) => setDraft({ insteadOf: savedKey, key: chosen }),
  }
}
