/*
 * Searches one list made of the active people in the data and a fixed set of colleagues. Both are
 * brought to the same three fields, then filtered, sorted and cut to the limit.
 */
import { z } from 'zod'
import type { Routes } from '../http/routes.ts'
import { stableId } from '../ids.ts'
import type { World } from '../world.ts'
import { matches } from './access/search.ts'

/** People whom one can write to, besides those with an account in the sample. */
const COLLEAGUES = `
Aarav Menon, Adaeze Okafor, Agnes Holm, Aleksander Wójcik, Amélie Laurent, Amina Diallo, Anders Nyberg,
Andrei Popescu, Anouk de Vries, Antonio Greco, Astrid Bakke, Beatriz Moura, Benjamin Osei, Bruno Teixeira,
Camille Fontaine, Carlos Ibáñez, Chiara Conti, Daan Visser, Daniel Novák, Diego Fuentes, Elin Sandberg,
Emil Andersson, Eszter Kovács, Fatima Zahra Alaoui, Felix Baumann, Freya Madsen, Giulia Marchetti,
Hana Svobodová, Hugo Almeida, Ingrid Solberg, Isabel Pinto, Ivan Petrov, Joana Ferreira, Kaito Mori,
Karolina Zielińska, Lars Eriksen, Leila Haddad, Linnea Dahl, Lucas Moreau, Marta Rossi, Mateusz Kowalski,
Mei Tanaka, Miguel Santos, Nadia Rahman, Nils Berglund, Noor van Dijk, Oliver Brandt, Petra Horváth,
Rafael Costa, Sanna Virtanen, Sofia Papadaki, Stefan Keller, Thandiwe Ndlovu, Viktor Lund, Yara Nassar,
Zoe Martin`
  .split(',')
  .map((name) => name.trim())

const colleague = (full_name: string) => {
  // NFD splits an accented letter into a base letter and marks, which are then removed: 'Karolina
  // Zielińska' becomes 'karolina zielinska'. The letter ł has no such decomposition and needs its
  // own replacement.
  const plain = full_name.normalize('NFD').replace(/\p{M}/gu, '').replace('ł', 'l').toLowerCase()
  const email = `${plain.replaceAll(' ', '.')}@northlight.example`
  // The id is derived from the email, so changing how the email is built changes the id as well.
  return { id: stableId(`person ${email}`), full_name, email }
}

/**
 * Query values arrive as text, hence the coercion. A missing limit becomes 50, while 0 or 101 is
 * refused.
 */
const limit = z.coerce.number().int().min(1).max(100).default(50)

/** Whom people can name as recipients, by name. */
export function directoryRoutes({ signedIn }: Routes, { data }: World) {
  // Sorting comes before the cut, so a limit of 10 gives the first ten matches by name and not ten
  // arbitrary ones. A person without a full name is sorted by email.
  signedIn.get(
    '/users/directory',
    { query: z.strictObject({ limit, query: z.string().min(1).optional() }) },
    ({ query }) =>
      [
        ...data.people
          .filter(({ is_active }) => is_active)
          .map(({ id, full_name, email }) => ({ id, full_name, email })),
        ...COLLEAGUES.map(colleague),
      ]
        .filter(({ full_name, email }) => matches(query.query, full_name, email))
        .sort((a, b) => (a.full_name ?? a.email).localeCompare(b.full_name ?? b.email, 'en'))
        .slice(0, query.limit),
  )
}
