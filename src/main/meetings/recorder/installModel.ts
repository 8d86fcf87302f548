import type { HostDialogs, HostWindow } from '@loomwell/desktop-host'
import type { SpeechEngine } from '../../speech'

const OPEN_SETTINGS = 0
const ANSWER_MS = 10_000

export interface ModelCheckDeps {
  engine: Pick<SpeechEngine, 'sendRequest'>
  dialogs: HostDialogs
  getMainWindow(): HostWindow | null
  openDictationSettings(): void
}

/** Also true when the engine does not answer: the sound can be transcribed later. */
export async function hasSpeechModel({ engine }: Pick<ModelCheckDeps, 'engine'>): Promise<boolean> {
  try {
    const { models } = await engine.sendRequest('list-models', {}, ANSWER_MS)
    return models.some(({ state }) => state === 'ready')
  } catch (error) {
    console.warn('[meetingRecorder] the speech models are unknown', error)
    return true
  }
}

export async function offerModelInstallation(deps: ModelCheckDeps): Promise<void> {
  const answer = await deps.dialogs.showMessage(
    {
      kind: 'info',
      title: 'No speech model installed',
      message: 'Meeting recording needs a speech model to transcribe audio.',
      detail: 'Download a speech model in Dictation settings, then start recording again.',
      buttons: ['Open Dictation Settings', 'Cancel'],
      defaultButton: OPEN_SETTINGS,
      cancelButton: 1,
    },
    deps.getMainWindow(),
  )
  if (answer === OPEN_SETTINGS) deps.openDictationSettings()
}
