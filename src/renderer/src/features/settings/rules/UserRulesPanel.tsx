/*
 * Looks up people by name or email and shows the rules of the one selected. Submitting the form
 * turns the typed query into the searched words, which start the lookup. Its results fill the
 * select, and the chosen ID mounts `AutoReviewRules` with a `userId` scope, in which rules can be
 * read but not changed.
 */
import { type FormEvent, useId, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { SearchField } from '@renderer/kit/controls/SearchField'
import { Select } from '@renderer/kit/controls/Select'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { createAutoReviewRulesApi } from '@renderer/services/loomwell/autoReviewRules/rulesClient'
import { useConnection } from '@renderer/services/session/connection'
import { useResource } from '@renderer/services/reading/useResource'
import { AutoReviewRules } from './AutoReviewRules'

/** Finds a person and shows their rules, which only they can change. */
export function UserRulesPanel() {
  const id = useId()
  const connection = useConnection()
  // Changes with each keystroke. The lookup depends on `searched` instead, so typing alone sends
  // no request.
  const [query, setQuery] = useState('')
  const [searched, setSearched] = useState('')
  const [userId, setUserId] = useState('')
  // Without a connection or submitted words there is no loader, so nothing is looked up when the
  // panel opens.
  const found = useResource(
    connection && searched
      ? (signal) => createAutoReviewRulesApi(connection.transport).users(searched, signal)
      : null,
    { key: searched },
  )
  const users = found.data ?? []

  function submit(event: FormEvent) {
    // The browser would otherwise submit the form itself and reload the page.
    event.preventDefault()
    const words = query.trim()
    if (!words) return
    // The new results may not contain the person chosen before, so the choice and the rules below
    // go away first.
    setUserId('')
    // Setting the same words again would change no state and so start no lookup. Searching 'ann'
    // and then 'ann ' gives equal words after trimming, and the second submit refreshes instead.
    if (words === searched) void found.refresh()
    else setSearched(words)
  }

  // The rules are keyed by user ID, so choosing another person starts them afresh: no deleted
  // view, open history or notice carries over.
  return (
    <>
      <SettingsGroup isFirst title="View User Rules">
        <form className="settings-list-tools" onSubmit={submit}>
          <SearchField label="Name or email" maxLength={254} value={query} onChange={setQuery} />
          <Button
            type="submit"
            size="md"
            loading={found.loading || found.refreshing}
            disabled={!query.trim() && 'Enter a name or an email address first.'}
          >
            Find user
          </Button>
        </form>
        <p className="settings-row-note" role="status">
          {found.error && 'Could not look up users.'}
          {found.data && !found.error && users.length === 0 && 'No users found.'}
        </p>
        {users.length > 0 && (
          <SettingRow label="User" htmlFor={id} hasField>
            <Select
              id={id}
              value={userId}
              options={[
                { value: '', label: 'Choose a user' },
                ...users.map((user) => ({ value: user.id, label: user.label })),
              ]}
              onChange={setUserId}
            />
          </SettingRow>
        )}
      </SettingsGroup>
      {userId && <AutoReviewRules key={userId} scope={{ userId }} />}
    </>
  )
}
