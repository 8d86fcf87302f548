import type { AccessDesk } from '../../data/access/desk.ts'
import type { Person } from '../../data/people.ts'
import { forbidden } from '../../http/errors.ts'

/** Who may do what is shown to those who look after it. */
export function requireSight(access: AccessDesk, user: Person) {
  if (!access.mayLook(user)) throw forbidden('You do not have the right to see this')
}
