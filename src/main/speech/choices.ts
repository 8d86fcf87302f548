import { isDeepStrictEqual } from 'node:util'
import { recordOf, type JsonRecord } from '@shared/json/records'
import { readJsonFile, writeJsonFile } from '../files/jsonFile'

/** What people have chosen for speech, as the program needs it before any page tells it. */
export interface SpeechChoices {
  get(name: string): unknown
  set(name: string, value: unknown): void
}

export function openChoices(path: string): SpeechChoices {
  /** Read when somebody needs it, as the first window does not. */
  let choices: JsonRecord | null = null
  const all = () => (choices ??= recordOf(readJsonFile(path)))
  return {
    get: (name) => all()[name],
    set(name, value) {
      if (isDeepStrictEqual(all()[name], value)) return
      choices = { ...all(), [name]: value }
      try {
        writeJsonFile(path, choices)
      } catch (error) {
        console.warn('[speech] a choice could not be kept for the next start', error)
      }
    },
  }
}
