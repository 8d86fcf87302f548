/*
 * Lets a manager search for a person, choose a level and add a grant. Typing drives the shared
 * people search, choosing a match fixes the person, and adding sends the grant through the same
 * changes object as the rest of the dialog.
 */
import { useState } from 'react'
import type { WorkspacePerson } from '@renderer/services/loomwell/access/workspacePeople'
import type {
  AccessLevel,
  DocumentPermissions,
} from '@renderer/services/loomwell/knowledge/documentAccess'
import {
  isWaiting,
  matchingPeople,
  type PeopleSearch,
  type PeopleSearchState,
} from '../people/createPeopleSearch'
import { PeoplePicker } from '../people/PeoplePicker'
import { LEVELS } from './accessLevels'
import type { RuleChanges } from './useRuleChanges'

const MAX_OFFERED = 5

interface NewAccessRuleProps {
  path: string
  rules: DocumentPermissions
  changes: RuleChanges
  search: PeopleSearch
  found: PeopleSearchState
}

/** Lets somebody into a document who has no rule of their own yet. */
export function NewAccessRule({ path, rules, changes, search, found }: NewAccessRuleProps) {
  const [person, setPerson] = useState<WorkspacePerson | null>(null)
  const [level, setLevel] = useState<AccessLevel>('read_only')
  const { isBusy, change, setError } = changes

  // Edited text no longer stands for the person chosen before, so that choice is dropped.
  function type(text: string) {
    setPerson(null)
    search.type(text)
  }

  async function add() {
    // Text alone is not enough, even a full address: the grant needs a user id.
    if (!person) return setError('Pick a person from the list.')
    const subjectUserId = person.id
    const isAdded = await change({ control: 'new' }, (client) =>
      client.addDocumentGrant(path, { subjectType: 'user', subjectUserId, level }),
    )
    // After a failure the person stays chosen, so adding can be tried again.
    if (isAdded) type('')
  }

  // Leaves out the creator and everybody with a grant, who are changed in the list instead.
  const isWithoutRule = ({ id }: WorkspacePerson) =>
    id !== rules.creatorUserId && !rules.grants.some(({ subjectUserId }) => subjectUserId === id)
  // A chosen person closes the list, although the search text is then their email.
  const isAsking = !person && found.text.trim() !== ''
  const note = found.error || 'No matching workspace people.'

  return (
    <PeoplePicker
      label="Search people"
      placeholder="Search workspace people"
      text={person ? person.full_name || person.email : found.text}
      level={{
        'aria-label': 'Level for new access rule',
        options: LEVELS,
        value: level,
        onChange: setLevel,
      }}
      isBusy={isBusy}
      people={isAsking ? matchingPeople(found, MAX_OFFERED, isWithoutRule) : null}
      note={isWaiting(found) ? 'Filtering…' : note}
      onType={type}
      onChoose={(chosen) => {
        // Has to come before setPerson, because type clears the person.
        type(chosen.email)
        setPerson(chosen)
      }}
      onAdd={() => void add()}
    />
  )
}
