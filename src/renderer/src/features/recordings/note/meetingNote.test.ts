/*
 * Checks the text that a chat receives about a meeting: the front matter of its attached files,
 * and the part of the prompt that names the recipients.
 */
import { expect, it } from 'vitest'
import { filesOf, notePrompt, type MeetingNote } from './meetingNote'

/**
 * The blank transcript must yield no file. The title holds quotes, a "#" and U+2028, which JSON
 * leaves as it is but YAML may take for the end of a line.
 */
const note: MeetingNote = {
  recordingId: '20260302-090500-abcdef',
  title: 'Plug: "new"\u2028or # old?',
  startedAt: '2026-03-02T09:05:00+01:00',
  summary: 'It works.',
  transcript: ' ',
}
const textsOf = (each: MeetingNote) =>
  filesOf(each).map(({ bytes }) => new TextDecoder().decode(bytes))

it('puts what is known of the meeting before the text, in a form that any title survives', () => {
  expect(textsOf(note)).toEqual([
    '---\ntitle: "Plug: \\"new\\"\\u2028or # old?"\nstarted_at: 2026-03-02T09:05:00+01:00\n---\n\nIt works.',
  ])
  const untitled = { ...note, title: '', endedAt: '2026-03-02T09:47:00+01:00' }
  expect(textsOf(untitled)[0]).toMatch(
    /^---\nstarted_at: .+\nended_at: 2026-03-02T09:47:00\+01:00\n---\n\n/,
  )
})

it.each([
  [
    { name: 'Ines Carvalho', email: 'ines@northlight.example' },
    '- Ines Carvalho (ines@northlight.example)',
  ],
  [
    { name: 'INES@northlight.example', email: 'ines@northlight.example' },
    '- INES@northlight.example',
  ],
  [{ name: ' ', email: 'ines@northlight.example' }, '- ines@northlight.example'],
])('names the recipient %j once', (recipient, line) => {
  // Line breaks turn into spaces and are trimmed, so nothing is left of this one and it gets no
  // line.
  const nobody = { name: '', email: '\n' }
  expect(notePrompt({ ...note, recipients: [nobody, recipient] })).toContain(
    `User requests to share this meeting note with:\n${line}\nThese are requests only`,
  )
  expect(notePrompt({ ...note, recipients: [nobody] })).not.toContain('requests to share')
})
