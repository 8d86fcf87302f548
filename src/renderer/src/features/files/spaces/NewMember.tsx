/*
 * Lets people search for somebody or type an address, choose a role and add them. The text of the
 * field belongs to the search: found.text fills it and search.type changes it, while only the role
 * and the last choice are kept here. Reasons and failures go to the parent, through onRefuse or by
 * onAdd ending with false.
 */
import { useState } from 'react'
import {
  isWaiting,
  matchingPeople,
  PeoplePicker,
  type PeopleSearch,
  type PeopleSearchState,
} from '@renderer/features/documents'
import { Button } from '@renderer/kit/controls/Button'
import type { SpaceMember, SpaceRole } from '@renderer/services/loomwell/knowledge/spaces'
import { isSameEmail, SPACE_ROLES } from './members'

interface NewMemberProps {
  members: readonly SpaceMember[]
  search: PeopleSearch
  found: PeopleSearchState
  isBusy: boolean
  onRefuse(reason: string): void
  /** Ends with whether the person has been added. */
  onAdd(email: string, role: SpaceRole): Promise<boolean>
}

/** Adds somebody who was found, or whose address is known. */
export function NewMember({ members, search, found, isBusy, onRefuse, onAdd }: NewMemberProps) {
  const [role, setRole] = useState<SpaceRole>('reader')
  /** Whoever was chosen is not offered once more. */
  const [chosen, setChosen] = useState('')
  const isSearching = isWaiting(found)
  // Typing "ann" shows the list. Choosing somebody makes text and chosen the same address, which
  // closes it; changing one letter makes them differ and opens it again.
  const isAsking = found.text.trim() !== '' && found.text !== chosen
  // Whoever has the address of a member already is left out.
  const offered = matchingPeople(
    found,
    found.isSearched ? 50 : 5,
    (person) => !members.some(({ email }) => isSameEmail(email, person.email)),
  )
  const note = found.error
    ? 'People search is unavailable. Retry or enter a known email.'
    : 'No matching workspace users. Add the typed email.'

  async function add() {
    const email = found.text.trim()
    // Blanks alone count as no address, since the text is trimmed first.
    if (!email) return onRefuse('Enter an email address.')
    // If nobody was added, the text and role stay for another try; only a success clears them.
    if (!(await onAdd(email, role))) return
    search.type('')
    setRole('reader')
  }

  return (
    <PeoplePicker
      label="Search people or enter email"
      placeholder="Search people or email"
      text={found.text}
      level={{
        'aria-label': 'Role for new member',
        options: SPACE_ROLES,
        value: role,
        onChange: setRole,
      }}
      isBusy={isBusy}
      people={isAsking ? offered : null}
      note={isSearching ? 'Searching people…' : note}
      onType={search.type}
      onChoose={({ email }) => {
        // Both get the same address, or the list would stay open after the choice.
        setChosen(email)
        search.type(email)
      }}
      onAdd={() => void add()}
    >
      {found.nextOffset !== null && (
        <Button size="xs" waiting={isSearching} onClick={search.showNext}>
          Next people
        </Button>
      )}
    </PeoplePicker>
  )
}
