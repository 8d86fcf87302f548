/*
 * Edits the list of email domains that may register, keeping unfinished text as a draft. A draft
 * stores the typed text with the list it started from, so saving can pass on a change instead of a
 * finished list. That same change function is run on the saved list for the preview and handed to
 * onSave for the newest one. The draft is dropped once saving succeeds or the text matches the
 * saved list again.
 */
import { type Checked, exactly, listOf, text } from '@shared/json/checks'
import { type FormEvent, useId, useState } from 'react'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { useKeptValue } from '@renderer/services/drafts/useKeptValue'
import { useOwnConnection } from '../useClient'
import { areSameDomains, parseDomains, withDomainChanges } from './domains'
import './DomainsForm.css'

/** What was typed, and the list that it began with. */
const isDomainDraft = exactly({ text, before: listOf(text) })
/**
 * Derived from the check, so the type and the test applied to a kept draft cannot drift apart.
 */
type DomainDraft = Checked<typeof isDomainDraft>

interface DomainsFormProps {
  saved: readonly string[]
  /** Gets what the person has changed, to be done to the newest list. */
  onSave(change: (now: readonly string[]) => string[]): Promise<boolean>
}

export function DomainsForm({ saved, onSave }: DomainsFormProps) {
  const id = useId()
  const connection = useOwnConnection()
  // Three states matter: undefined while no answer about a draft is there yet, which makes the
  // text area read-only; null when there is none; and otherwise the draft itself.
  const [draft, keep] = useKeptValue<DomainDraft>(
    connection,
    'registration-domains',
    'all',
    isDomainDraft,
  )
  const [isSaving, setIsSaving] = useState(false)
  // Takes the list as an argument because it is applied to different ones. With saved "a.com" and
  // "b.com" typed below it, the typed list is both domains and before is "a.com", whatever now
  // holds by then. Without a draft it returns a copy.
  const change = (now: readonly string[]) =>
    draft ? withDomainChanges(parseDomains(draft.text), draft.before, now) : [...now]
  const domains = change(saved)
  const isChanged = !areSameDomains(domains, saved)

  function type(typed: string) {
    // Compares the raw text, with one domain per line. For a saved "a.com" and "b.com", typing
    // "a.com, b.com" is still kept as a draft.
    const isAsBefore = typed === saved.join('\n')
    // The starting list is taken at the first keystroke and then held, even if saved changes
    // underneath. Taking it anew each time would make somebody else's additions look like removals
    // by this person.
    keep(isAsBefore ? null : { text: typed, before: draft?.before ?? [...saved] })
  }
  async function submit(event: FormEvent) {
    event.preventDefault()
    if (!isChanged || isSaving) return
    setIsSaving(true)
    // Only a true answer discards the draft; after a failure the text stays for another try.
    if (await onSave(change)) keep(null)
    setIsSaving(false)
  }

  return (
    <SettingsGroup title="Domains">
      <form onSubmit={(event) => void submit(event)}>
        <SettingRow
          label="Allowed email domains"
          htmlFor={`${id}-domains`}
          help={
            <span id={`${id}-help`}>
              One domain per line (or comma-separated). Leave empty to allow any email domain. When
              set, approved domains apply to new password registrations and Google sign-ups.
            </span>
          }
          hasField
        >
          <div className="domains">
            <textarea
              id={`${id}-domains`}
              className="text-input text-input--area text-input--md"
              aria-describedby={`${id}-help`}
              rows={3}
              spellCheck={false}
              placeholder={'example.com\nexample.org'}
              readOnly={isSaving || draft === undefined}
              value={draft?.text ?? saved.join('\n')}
              onChange={({ target }) => type(target.value)}
            />
            {domains.length > 0 && (
              <ul aria-label="Domains that may register">
                {domains.map((domain) => (
                  <li key={domain} className="settings-tag">
                    {domain}
                  </li>
                ))}
              </ul>
            )}
          </div>
        </SettingRow>
        <footer className="settings-actions">
          {isChanged && (
            <span className="settings-row-note">These changes are not in force yet</span>
          )}
          <SaveButton type="submit" isSaving={isSaving} isChanged={isChanged}>
            Save domains
          </SaveButton>
        </footer>
      </form>
    </SettingsGroup>
  )
}
