/*
 * Lets a person tick recipients from the deployment's directory and hands the complete new list to
 * its parent, which holds the choice. The directory is first asked when the panel opens, and again
 * for each trimmed query. Every answer carries the query it belongs to, so the people from before
 * can stay listed while newer ones load.
 */
import { counted } from '@shared/text/counted'
import { useState } from 'react'
import { ReferenceMultiSelect } from '@renderer/kit/controls/ReferenceMultiSelect'
import { useHasPassed } from '@renderer/kit/controls/useHasPassed'
import { type DirectoryUser, listDirectoryUsers } from '@renderer/services/loomwell/teamDirectory'
import { failureMessage } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { useResource } from '@renderer/services/reading/useResource'
import { MAX_RECIPIENTS } from './meetingNote'

/** So long the people found before stay while somebody types, so that the list doesn't flicker. */
const QUICK_ANSWER_MS = 300

interface RecordingRecipientPickerProps {
  connection: Connection
  /** In the order in which they were ticked. */
  picked: readonly DirectoryUser[]
  onPick(users: readonly DirectoryUser[]): void
  disabled: boolean
}

/** Whom a note is meant for, out of the people of the deployment. */
export function RecordingRecipientPicker({
  connection: { session, transport },
  picked,
  onPick,
  disabled,
}: RecordingRecipientPickerProps) {
  const [isOpen, setIsOpen] = useState(false)
  // Never goes back to false: closing keeps the loader in place, so the people already found are
  // there at the next opening.
  const [wasOpen, setWasOpen] = useState(false)
  const [query, setQuery] = useState('')
  const [typedAt, setTypedAt] = useState(0)
  const wanted = query.trim()

  // The query goes into the result because `data` may still be that of an earlier revision. With
  // "an" loaded and "ann" typed, `isFound` is false, yet the old people stay; the loading label
  // waits until 300 ms after the last key.
  const directory = useResource(
    wasOpen
      ? async (signal) => ({
          query: wanted,
          users: await listDirectoryUsers(transport, { query: wanted, signal }),
        })
      : null,
    { revision: wanted },
  )
  const isSlow = useHasPassed(typedAt + QUICK_ANSWER_MS)
  /** Not that of the search before. */
  const failure = directory.refreshing ? null : directory.error
  const isFound = directory.data?.query === wanted
  const isPicked = ({ id }: DirectoryUser) => picked.some((each) => each.id === id)

  function open() {
    if (isOpen) return
    setIsOpen(true)
    // The first opening loads by setting `wasOpen`; only later ones need a refresh to ask again.
    if (wasOpen) void directory.refresh()
    setWasOpen(true)
  }
  function search(next: string) {
    setQuery(next)
    setTypedAt(Date.now())
  }

  // At the limit only unpicked people are disabled, so that somebody can still be unticked to make
  // room.
  const count = picked.length
  return (
    <ReferenceMultiSelect
      id="recording-recipient"
      open={isOpen}
      query={query}
      selectedLabel={count > 0 ? `${counted(count, 'Recipient')} Selected` : undefined}
      placeholder="Name or email"
      searchLabel="Choose recipients or filter users"
      filterLabel="Filter recipients"
      panelLabel="Recording recipients"
      clearLabel="Clear recipient search"
      emptyLabel="No matching users."
      loadingLabel="Loading users…"
      loading={!failure && !isFound && (isSlow || !directory.data)}
      error={failure ? failureMessage(failure, 'Could not load Deployment users.') : ''}
      options={(directory.data?.users ?? [])
        .filter(({ id }) => id !== session.userId)
        .map((user) => ({
          key: user.id,
          label: nameOf(user),
          detail: nameOf(user) === user.email ? undefined : user.email,
          checked: isPicked(user),
          disabled:
            count >= MAX_RECIPIENTS &&
            !isPicked(user) &&
            `A note goes to ${MAX_RECIPIENTS} people at most.`,
          // Taking the user out before adding them rules out duplicates and puts the latest tick
          // last: from [A, B], unticking and reticking A gives [B, A].
          onChange: (isTicked) =>
            onPick([...picked.filter(({ id }) => id !== user.id), ...(isTicked ? [user] : [])]),
        }))}
      disabled={disabled}
      onOpen={open}
      onClose={() => {
        setIsOpen(false)
        search('')
      }}
      onQueryChange={search}
    />
  )
}

export const nameOf = ({ full_name, email }: DirectoryUser): string => full_name?.trim() || email
