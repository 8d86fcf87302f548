import { notFound } from '../http/errors.ts'
import { samplePeople, type Person } from './people.ts'

export interface Invite {
  id: string
  invited_email: string
  invite_key: string
  status: 'pending' | 'accepted' | 'revoked'
}

/** Everything the deployment keeps, as plain records. */
export interface Data {
  people: Person[]
  invites: Invite[]
  person(id: string): Person
}

export function createData(now: number): Data {
  const people = samplePeople(now)
  return {
    people,
    invites: [],
    person(id) {
      const person = people.find((each) => each.id === id)
      if (!person) throw notFound('No such person')
      return person
    },
  }
}
