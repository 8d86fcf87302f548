import { SpeechError } from '../protocol/speechError'
import type { AudioSource } from './audioSource'
import { pulseSource } from './pulse'

export type * from './audioSource'

const refuse = () =>
  Promise.reject(
    new SpeechError('Recording is not available on this system yet.', 'unsupported-system'),
  )

const noSource: AudioSource = { devices: refuse, capture: refuse, watchUse: () => () => {} }

export const audioSource: AudioSource = process.platform === 'linux' ? pulseSource : noSource
