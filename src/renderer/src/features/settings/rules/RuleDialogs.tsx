/*
 * Shows the dialogs for writing and for deleting one Auto Review rule. Both take their state from
 * `useRuleChange`: the newest known rule, whether it was overtaken by someone else's change, and
 * the save in progress. In the text dialog, what is typed goes through `useKeptValue` and not into
 * local state, so it outlives the dialog until it is saved or cancelled. If a save finds the rule
 * changed or deleted, the dialog stays open and shows what is there now beside the user's text.
 */
import { text } from '@shared/json/checks'
import { useState } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { TextArea } from '@renderer/kit/controls/TextField'
import { SettingsWarning } from '@renderer/kit/settings/SettingsWarning'
import type { AutoReviewRule } from '@renderer/services/loomwell/autoReviewRules/rulesClient'
import type { Connection } from '@renderer/services/session/connection'
import { useKeptValue } from '@renderer/services/drafts/useKeptValue'
import { type RuleChange, useRuleChange } from './useRuleChange'

/**
 * Counted in code points, as `length` in `RuleTextForm` does. A text of exactly 300 may be saved;
 * 301 may not.
 */
const LONGEST = 300
const NAME = 'Change Auto Review rule'

interface RuleDialogProps extends RuleChange {
  onClose(): void
}

interface RuleTextDialogProps extends RuleDialogProps {
  connection: Connection
}

/** Writes a rule. What was typed and neither saved nor cancelled is there when it is opened again. */
export function RuleTextDialog({ connection, ...props }: RuleTextDialogProps) {
  // Text for an existing rule is kept under its ID. New rules share the one key 'new', so an
  // unfinished one comes back when adding is chosen again.
  const id = props.rule?.rule_id ?? 'new'
  const [typed, keep] = useKeptValue(connection, 'auto-review-rule', id, text)
  // Undefined means that the kept text is not known yet. The form waits for it, because
  // `isFromBefore` is decided at its first render.
  return typed === undefined ? null : <RuleTextForm {...props} typed={typed} keep={keep} />
}

interface RuleTextFormProps extends RuleDialogProps {
  /**
   * Null when nothing was typed, which differs from an empty string: that is a text the user has
   * cleared.
   */
  typed: string | null
  keep(typed: string | null): void
}

function RuleTextForm({ typed, keep, onClose, ...change }: RuleTextFormProps) {
  const { newest, overtaken, write, isSaving, error } = useRuleChange(change)
  // Fixed at the first render, so only text left from an earlier opening raises the warning, not
  // what is typed now. A new rule has no saved text to compare with.
  const [isFromBefore] = useState(typed !== null && change.rule !== null)
  // With `??`, a cleared field stays empty; `||` would put the rule's old text back as soon as the
  // last character is deleted.
  const ruleText = typed ?? change.rule?.text ?? ''
  // Spreading counts code points, so an emoji such as 😀 is 1 here, where `ruleText.length` would
  // give 2.
  const length = [...ruleText].length
  // A deleted company rule can still be saved, because `write` adds a new rule once `newest` is
  // null. The other scopes have no such way to add.
  const mayBeSaved = overtaken !== 'deleted' || change.scope === 'company'

  // The first reason that applies is given to the save button, or false when nothing is in the
  // way. Deletion comes first, since no change to the text would help then. Text of spaces alone
  // counts as empty.
  const obstacle = !mayBeSaved
    ? 'This rule was deleted.'
    : length > LONGEST
      ? `Shorten the rule to ${LONGEST} characters first.`
      : !ruleText.trim() && 'Write the rule first.'

  // Used by Cancel and after a successful save, and drops the kept text. Closing the modal itself
  // calls `onClose` directly, which leaves the text for next time.
  function close() {
    keep(null)
    onClose()
  }
  async function save() {
    // A save that returns false leaves the dialog open with the typed text, so it can be tried
    // again.
    if (await write(ruleText)) close()
  }

  // The modal's own close does nothing while a save is running, so its result still has a place to
  // appear.
  return (
    <AppModal ariaLabel={NAME} title="Rule text" onClose={isSaving ? () => {} : onClose}>
      {overtaken ? (
        <Overtaken rule={newest} mayBeSaved={mayBeSaved} />
      ) : (
        isFromBefore && (
          <SettingsWarning title="Your text is not saved yet. The rule says:" text={newest?.text} />
        )
      )}
      <TextArea
        autoFocus
        label="Exact rule text"
        rows={5}
        value={ruleText}
        hint={`${length} / ${LONGEST}`}
        onChange={({ target }) => keep(target.value)}
      />
      {error && <FormMessage role="alert">{error}</FormMessage>}
      <div className="app-modal-actions">
        <Button waiting={isSaving} onClick={close}>
          Cancel
        </Button>
        <Button
          variant="primary"
          loading={isSaving}
          disabled={obstacle}
          onClick={() => void save()}
        >
          Save rule
        </Button>
      </div>
    </AppModal>
  )
}

/**
 * A null rule means that the fresh list no longer held it. `mayBeSaved` then decides between
 * offering to add it again and advising to copy the text.
 */
function Overtaken({ rule, mayBeSaved }: { rule: AutoReviewRule | null; mayBeSaved: boolean }) {
  if (rule)
    return (
      <SettingsWarning title="This rule has changed meanwhile. It says now:" text={rule.text} />
    )
  return (
    <SettingsWarning
      title="This rule was deleted meanwhile."
      text={mayBeSaved ? 'Saving adds it again.' : 'Copy your text if you still need it.'}
    />
  )
}

export function DeleteRuleDialog({ onClose, ...change }: RuleDialogProps) {
  // After a conflict `newest` is the rule as just read, and `remove` sends that one. A second
  // confirmation thus deletes the text now on display, not the one the dialog opened with.
  const { newest, overtaken, remove, isSaving, error } = useRuleChange(change)
  return (
    <ConfirmDialog
      ariaLabel={NAME}
      title="Delete rule?"
      confirmLabel="Delete rule"
      danger
      busy={isSaving}
      onConfirm={() => void remove().then((isGone) => isGone && onClose())}
      onClose={onClose}
    >
      {overtaken && <b>This rule has changed meanwhile. It says now: </b>}
      <span className="rule-text">{newest?.text}</span>
      {error && <FormMessage role="alert">{error}</FormMessage>}
    </ConfirmDialog>
  )
}
