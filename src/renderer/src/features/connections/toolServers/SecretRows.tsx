/*
 * Draws an editable list of key and value pairs, with a button to remove each and one to add
 * another. The rows belong to the parent: every keystroke, removal or addition builds a new array
 * and hands it to onChange, and the inputs show the change only when the parent passes it back as
 * rows.
 */
import { Plus } from 'lucide-react'
import { Button } from '@renderer/kit/controls/Button'
import { SECRET_INPUT } from '@renderer/kit/controls/SecretField'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { emptyRow, orEmptyRow, type SecretRow } from './serverForm'

interface SecretRowsProps {
  title: string
  /** What one row is called. */
  noun: string
  addLabel: string
  /**
   * Each row needs an id of its own, as edits, removals and React's keys go by it. Two rows may
   * have the same key text, for example while both are still empty.
   */
  rows: readonly SecretRow[]
  /** Hides the values, and says which are stored already. */
  secret?: { isStored(row: SecretRow): boolean }
  isSaving: boolean
  /**
   * Gets the whole list, not just the row that changed.
   */
  onChange(rows: SecretRow[]): void
}

export function SecretRows(props: SecretRowsProps) {
  const { title, noun, addLabel, rows, secret, isSaving, onChange } = props
  // Copies the one row that changed and passes the others on as they are, so the parent's array is
  // never altered in place.
  const edit = (id: string, part: Partial<SecretRow>) =>
    onChange(rows.map((row) => (row.id === id ? { ...row, ...part } : row)))
  return (
    <SettingsGroup title={title}>
      {rows.map((row) => (
        <div key={row.id} className="secret-row">
          <input
            className="text-input text-input--md"
            aria-label={`${noun} key`}
            placeholder="Key"
            autoComplete="off"
            spellCheck={false}
            readOnly={isSaving}
            value={row.key}
            onChange={({ target }) => edit(row.id, { key: target.value })}
          />
          <input
            className="text-input text-input--md"
            aria-label={`${noun} value`}
            placeholder={secret?.isStored(row) ? 'A value is stored' : 'Value'}
            autoComplete="off"
            spellCheck={false}
            {...(secret && SECRET_INPUT)}
            readOnly={isSaving}
            value={row.value}
            onChange={({ target }) => edit(row.id, { value: target.value })}
          />
          <Button
            variant="ghost"
            waiting={isSaving}
            aria-label={`Remove ${noun}`}
            onClick={() => onChange(orEmptyRow(rows.filter(({ id }) => id !== row.id)))}
          >
            Remove
          </Button>
        </div>
      ))}
      <Button
        variant="ghost"
        className="secret-row-add"
        waiting={isSaving}
        onClick={() => onChange([...rows, emptyRow()])}
      >
        <Plus />
        {addLabel}
      </Button>
    </SettingsGroup>
  )
}
