import { isRecord, recordOf } from '@shared/json/records'
import type { StoredValues } from '@renderer/kit/lib/storedValues'
import type { TranscriptRow } from './parseTranscript'

export interface Speaker {
  id: string
  name: string
}

/** Who spoke in a recording, as somebody has named them on this device. The transcript itself stays as it is. */
export interface Speakers {
  readonly speakers: readonly Speaker[]
  /**
   * The speakers that somebody has chosen for rows. All other rows follow the transcript, so that a new one
   * is not shown with the speakers of the old one.
   */
  readonly assignments: Readonly<Record<string, string>>
}

const keyOf = (recordingId: string) => `loomwell.recording-transcript-speakers:${recordingId}`

const isFilled = (value: unknown): value is string => typeof value === 'string' && !!value.trim()

/** "Me", "ME" and "me" are one person. */
function speakerIdOf(label: string): string {
  const name = label.trim().toLocaleLowerCase()
  return name === 'me' || name === 'them' ? name : `source:${name}`
}

const isSameName = (a: string, b: string) => a.toLocaleLowerCase() === b.toLocaleLowerCase()

function readStored(recordingId: string, values: StoredValues): Speakers | null {
  const stored = values.readJson(keyOf(recordingId))
  if (!isRecord(stored) || !Array.isArray(stored.speakers)) return null
  const { speakers, assignments } = stored
  const chosen = Object.entries(recordOf(assignments))
  return {
    speakers: speakers.flatMap((speaker: unknown) => {
      const { id, name } = recordOf(speaker)
      return isFilled(id) && isFilled(name) ? [{ id, name }] : []
    }),
    assignments: Object.fromEntries(
      chosen.flatMap(([row, id]) => (isFilled(id) ? [[row, id] as const] : [])),
    ),
  }
}

const USUAL: Speakers = {
  speakers: [
    { id: 'me', name: 'Me' },
    { id: 'them', name: 'Them' },
  ],
  assignments: {},
}

/** The speakers that somebody has named, and all others in the transcript. */
export function readSpeakers(
  recordingId: string,
  rows: readonly TranscriptRow[],
  values: StoredValues,
): Speakers {
  const { speakers, assignments } = readStored(recordingId, values) ?? USUAL
  const all = new Map(speakers.map((speaker) => [speaker.id, speaker]))
  for (const { speaker: label } of rows) {
    const id = speakerIdOf(label)
    const usual = USUAL.speakers.find((speaker) => speaker.id === id)
    if (!all.has(id)) all.set(id, usual ?? { id, name: label })
  }
  return { speakers: [...all.values()], assignments }
}

export const writeSpeakers = (recordingId: string, speakers: Speakers, values: StoredValues) =>
  values.writeJson(keyOf(recordingId), speakers)

export const forgetSpeakers = (recordingId: string, values: StoredValues) =>
  values.remove(keyOf(recordingId))

export function speakerOf(row: TranscriptRow, { speakers, assignments }: Speakers): Speaker {
  const id = assignments[row.id] ?? speakerIdOf(row.speaker)
  return speakers.find((speaker) => speaker.id === id) ?? { id, name: row.speaker }
}

export const assignSpeaker = (
  state: Speakers,
  row: TranscriptRow,
  speakerId: string,
): Speakers => ({
  ...state,
  assignments: { ...state.assignments, [row.id]: speakerId },
})

/** Someone who gets the name of another speaker is that speaker. */
export function renameSpeaker(
  state: Speakers,
  rows: readonly TranscriptRow[],
  speakerId: string,
  name: string,
): Speakers {
  const same = state.speakers.find(
    ({ id, name: other }) => id !== speakerId && isSameName(other, name),
  )
  if (!same) {
    return {
      ...state,
      speakers: state.speakers.map((each) => (each.id === speakerId ? { ...each, name } : each)),
    }
  }
  const moved = rows.filter((row) => speakerOf(row, state).id === speakerId)
  return {
    speakers: state.speakers.filter(({ id }) => id !== speakerId),
    assignments: {
      ...state.assignments,
      ...Object.fromEntries(moved.map((row) => [row.id, same.id])),
    },
  }
}

/** Says that somebody of this name spoke the row, whether they are known or not. */
export function addSpeaker(state: Speakers, row: TranscriptRow, name: string): Speakers {
  const known = state.speakers.find((speaker) => isSameName(speaker.name, name))
  if (known) return assignSpeaker(state, row, known.id)
  const speaker = { id: `custom:${crypto.randomUUID()}`, name }
  return assignSpeaker({ ...state, speakers: [...state.speakers, speaker] }, row, speaker.id)
}

/** Replaces headings of action points such as "@Them" by the name that somebody gave this speaker. */
export function nameOwners(
  recordingId: string,
  actionPoints: string,
  values: StoredValues,
): string {
  const stored = readStored(recordingId, values)
  if (!stored) return actionPoints
  const names = new Map(stored.speakers.map(({ id, name }) => [id, name.trim()]))
  return actionPoints.replace(
    /^([^\S\r\n]*)@([^\r\n]+)/gm,
    (line, indent: string, label: string) => {
      const name = names.get(speakerIdOf(label))
      return name === undefined ? line : `${indent}@${name}`
    },
  )
}
