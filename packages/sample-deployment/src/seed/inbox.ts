import { HOUR, isoTime } from '../clock.ts'
import type { Person } from '../data/people.ts'
import type { World } from '../world.ts'
import { fillDates } from '../dates.ts'
import type { Team } from './people.ts'

export function seedInbox({ clock, data }: World, { maria, ines, tomas, jonas }: Team) {
  const now = clock.now()
  const at = (hours: number) => isoTime(now - hours * HOUR)
  const send = (to: Person, from: Person, body: string, hoursAgo: number, more = {}) =>
    data.inbox.send(to, from, { body: fillDates(body, now), created_at: at(hoursAgo), ...more })

  send(
    maria,
    ines,
    'Two of the new plugs passed our pull test. The third one is next. [[engineering/Launch/Safety test.md|Safety test]]',
    1.5,
    {
      priority: 'high',
      document_path: 'engineering/Launch/Safety test.md',
    },
  )
  send(
    maria,
    tomas,
    'Can you look at the last sentence of the price list? I would like to send it on {{+12}}.',
    22,
    {
      document_path: 'operations/Prices/Reseller prices.md',
    },
  )
  send(
    maria,
    jonas,
    'Alba is free in the register, Vinter has one old entry. I ask what it is for.',
    29,
    {
      read_at: at(27),
      document_path: 'brand/Words/Name candidates.md',
    },
  )
  send(maria, ines, 'Rui sent the photo of the first plug. It looks like a plug.', 98, {
    read_at: at(97),
  })
  send(
    ines,
    maria,
    'Thank you for the pull test. Write the third number down as well, even if it is dull.',
    1,
  )
  send(tomas, maria, 'The photos come on {{+11}}, so they are there before the samples.', 20)
  send(jonas, tomas, 'The landlord wants the floor repaired. You have the photos?', 50)
}
