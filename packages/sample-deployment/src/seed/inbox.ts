/*
 * Sends the notes of a text file to the inboxes of the team. Dates are filled in first, then the
 * text is cut at lines of `===`, and the header of each note names receiver, sender and age.
 */
import { isoTime } from '../clock.ts'
import { fillDates } from '../dates.ts'
import type { World } from '../world.ts'
import { durationOf, headerOf } from './header.ts'
import notes from './inbox.txt?raw'
import { memberOf, type Team } from './people.ts'

/** What colleagues wrote to each other, and what the deployment told them. */
export function seedInbox({ clock, data }: World, team: Team) {
  const now = clock.now()
  const ago = (duration: string) => isoTime(now - durationOf(duration))
  for (const note of fillDates(notes, now).split('\n===\n')) {
    const { header, text } = headerOf(note.trim())
    // Without 'ago' a note dates from now; without 'read' it stays unread.
    data.inbox.send(memberOf(team, header['to']), memberOf(team, header['from']), {
      body: text,
      created_at: ago(header['ago'] ?? ''),
      read_at: header['read'] ? ago(header['read']) : null,
      priority: header['priority'] === 'high' ? 'high' : 'normal',
      document_path: header['about'] ?? null,
    })
  }
}
