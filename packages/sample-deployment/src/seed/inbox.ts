import { isoTime } from '../clock.ts'
import { fillDates } from '../dates.ts'
import { stableId } from '../ids.ts'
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
    data.inbox.send(memberOf(team, header['to']), memberOf(team, header['from']), {
      body: text,
      created_at: ago(header['ago'] ?? ''),
      read_at: header['read'] ? ago(header['read']) : null,
      priority: header['priority'] === 'high' ? 'high' : 'normal',
      document_path: header['about'] ?? null,
    })
  }
  data.inbox.askForReview(
    team.maria,
    { title: 'Reseller price list', runId: stableId('run prices') },
    {
      body: 'The list for both tiers is written. Two prices need your answer before it goes out.',
      created_at: ago('2 hours'),
    },
  )
  data.inbox.bringResult(team.maria, 'Weekly stock', stableId('run stock'), {
    body: 'Nothing is below 100 pieces. The diffusers come close with 112.',
    created_at: ago('74 hours'),
    read_at: ago('73 hours'),
  })
}
