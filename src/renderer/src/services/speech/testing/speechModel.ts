import type { SpeechModel } from '@shared/bridge'

export const speechModel = (id: string, state: SpeechModel['state']): SpeechModel => ({
  id,
  label: id,
  sublabel: '',
  totalBytes: 1000,
  state,
  progress: 0,
})
