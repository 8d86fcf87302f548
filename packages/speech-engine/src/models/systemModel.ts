/*
 * Describes the speech model that the system's packages may have put in a fixed folder, in the
 * same shapes as downloaded ones.
 */
import { existsSync } from 'node:fs'
import type { SpeechModelState } from '@shared/speechProtocol'
import type { ModelFiles } from '../recogniser'

export const SYSTEM_MODEL = 'system-en'

const FOLDER = '/usr/share/pocketsphinx/model/en-us'
const paths = {
  acoustics: `${FOLDER}/en-us`,
  language: `${FOLDER}/en-us.lm.bin`,
  words: `${FOLDER}/cmudict-en-us.dict`,
}

/** What the distribution installed. It works on the first day, without a download. */
export const systemModelFiles: ModelFiles = { kind: 'sphinx', paths }

/**
 * Looks at the disk on each call, so a change shows without a restart. One missing path out of the
 * three makes the model unavailable.
 */
export const isSystemModelInstalled = () => Object.values(paths).every((path) => existsSync(path))

export const systemModelState = (): SpeechModelState => ({
  id: SYSTEM_MODEL,
  label: 'English (basic)',
  sublabel: 'Comes with the system; a downloaded model hears far better',
  totalBytes: 0,
  state: isSystemModelInstalled() ? 'ready' : 'unavailable',
  progress: isSystemModelInstalled() ? 1 : 0,
})
