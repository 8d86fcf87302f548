import { createStore } from 'zustand/vanilla'
import { onePerPage } from '@renderer/kit/settings/onePerPage'
import type { AiProviderPreset } from '@renderer/services/loomwell/aiProviders/aiProviderRecords'

export type ProvidersView =
  | { kind: 'list' }
  | { kind: 'catalog' }
  | { kind: 'setup'; preset: AiProviderPreset }
  | { kind: 'manage'; id: string }

/** People find an unfinished set-up again; otherwise the section begins with its list. */
export const useProvidersPlace = onePerPage(() =>
  createStore<{ view: ProvidersView }>()(() => ({ view: { kind: 'list' } })),
)
