import { having, listOf, text, type Checked } from '@shared/json/checks'
import { formatRecordingTimestamp } from '../recordingTimes'

export const MAX_RECIPIENTS = 100

const isRecipient = having({ name: text, email: text })
/** Somebody whom a person asks to share a note with. It gives them no access to anything. */
type Recipient = Checked<typeof isRecipient>

export const isMeetingNote = having(
  { recordingId: text, title: text, startedAt: text, summary: text, transcript: text },
  { endedAt: text, recipients: listOf(isRecipient, MAX_RECIPIENTS) },
)
/** What a chat gets to know of a meeting. Summary or transcript may be empty. */
export type MeetingNote = Checked<typeof isMeetingNote>

type NoteSource = 'summary' | 'transcript'

interface NoteFile {
  source: NoteSource
  name: string
  contentType: string
  bytes: Uint8Array
}

/** The files of a note, named by the time of the meeting. */
export function filesOf(note: MeetingNote): NoteFile[] {
  const sources = ['summary', 'transcript'] as const
  return sources
    .filter((source) => note[source].trim() !== '')
    .map((source) => ({
      source,
      name: `Meeting-${fileStamp(new Date(note.startedAt))}-${source}.md`,
      contentType: 'text/markdown',
      bytes: new TextEncoder().encode(frontMatter(note) + note[source]),
    }))
}

function fileStamp(start: Date): string {
  const digits = (value: number, length = 2) => String(value).padStart(length, '0')
  const day =
    digits(start.getFullYear(), 4) + digits(start.getMonth() + 1) + digits(start.getDate())
  return `${day}-${digits(start.getHours())}${digits(start.getMinutes())}`
}

function frontMatter({ title, startedAt, endedAt }: MeetingNote): string {
  const lines = [
    '---',
    title && `title: ${quoteYamlScalar(title)}`,
    `started_at: ${startedAt}`,
    endedAt && `ended_at: ${endedAt}`,
    '---',
  ]
  return `${lines.filter(Boolean).join('\n')}\n\n`
}

/** YAML reads texts of JSON, but takes some more signs for the end of a line, or doesn't allow them. */
const quoteYamlScalar = (value: string) =>
  JSON.stringify(value).replace(
    /[\u007f-\u009f\u2028\u2029\ufeff\ufffe\uffff]/g,
    (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`,
  )

export const noteTitle = ({ title }: MeetingNote) => title.trim() || 'Untitled meeting Recording'

/** What the agent of the new chat is asked. */
export function notePrompt(note: MeetingNote): string {
  const recipients = (note.recipients ?? []).flatMap((each) => recipientLine(each) ?? [])
  return [
    `This is a meeting note.\nTitle: ${noteTitle(note)}\nRecorded at: ${formatRecordingTimestamp(note.startedAt)}`,
    'Read all attached files fully. Consult company memory before making or recommending edits. You may copy the transcript and source material to an appropriate destination when useful, subject to existing approval requirements.',
    ...(recipients.length > 0
      ? [
          `User requests to share this meeting note with:\n${recipients.join('\n')}\nThese are requests only; do not assume access has been granted.`,
        ]
      : []),
  ].join('\n\n')
}

/** A name that breaks the line could pretend to be a line of the request. */
function recipientLine({ name, email }: Recipient): string | null {
  const [plainName = '', plainEmail = ''] = [name, email].map((part) =>
    part.replace(/[\r\n]+/g, ' ').trim(),
  )
  const isOnlyAddress = plainName.toLowerCase() === plainEmail.toLowerCase()
  if (!plainName || !plainEmail || isOnlyAddress) {
    const either = plainName || plainEmail
    return either ? `- ${either}` : null
  }
  return `- ${plainName} (${plainEmail})`
}
