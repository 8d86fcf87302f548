import { renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { SAMPLE_RATE } from '../audio/pcm'

/** Who is heard. Where nobody knows, it is just somebody. */
export type Speaker = 'me' | 'them' | 'Speaker'

interface Passage {
  speaker: Speaker
  /** In samples. */
  from: number
  text: string
}

const twoDigits = (value: number) => String(value).padStart(2, '0')

function timeAt(samples: number): string {
  const seconds = Math.floor(samples / SAMPLE_RATE)
  return [seconds / 3600, (seconds / 60) % 60, seconds % 60]
    .map(Math.floor)
    .map(twoDigits)
    .join(':')
}

/** What was said, in the order in which it was begun. */
export interface Transcript {
  add(passage: Passage): void
  isEmpty(): boolean
  /** Replaces the file as a whole: it never holds half a transcript. */
  save(): void
}

export function createTranscript(dir: string): Transcript {
  const passages: Passage[] = []
  return {
    add(passage) {
      if (passage.text === '') return
      const after = passages.findIndex(({ from }) => from > passage.from)
      passages.splice(after < 0 ? passages.length : after, 0, passage)
    },
    isEmpty: () => passages.length === 0,
    save() {
      const lines = passages.map(
        ({ from, speaker, text }) => `[${timeAt(from)}] ${speaker}: ${text}\n`,
      )
      const path = join(dir, 'transcript.md')
      writeFileSync(`${path}.part`, lines.join(''), { mode: 0o600 })
      renameSync(`${path}.part`, path)
    },
  }
}
