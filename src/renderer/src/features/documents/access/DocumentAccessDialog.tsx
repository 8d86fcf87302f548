/*
 * Shows the access settings of one document in a modal. The rules are read by path, while rules
 * the opener already had fill the dialog until the answer comes. KnownRules holds the one pending
 * change that the switches, the list and the form for new rules share; after a save the rules are
 * read again, and the controls wait until that has succeeded. People who cannot manage the
 * document see the same settings with the controls disabled.
 */
import { Lock } from 'lucide-react'
import { useId } from 'react'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { AppModal } from '@renderer/kit/controls/AppModal'
import type { Pressable } from '@renderer/kit/controls/pressable'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import { createDocumentAccessClient } from '@renderer/services/loomwell/knowledge/documentAccess'
import { isFinalFailure } from '@renderer/services/reading/readUntilAnswered'
import { failureMessage } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { useResource } from '@renderer/services/reading/useResource'
import { usePeopleSearch } from '../people/usePeopleSearch'
import { NEEDS_FULL_CONTROL } from './accessLevels'
import { AccessRules } from './AccessRules'
import './DocumentAccessDialog.css'
import { NewAccessRule } from './NewAccessRule'
import { closeDocumentAccess, type OpenedAccess } from './openedAccess'
import { type ReadRules, useRuleChanges } from './useRuleChanges'

/** Who may open and change a document, for those who manage it; everybody else reads it here. */
export function DocumentAccessDialog({ connection, path, title, rules, onChanged }: OpenedAccess) {
  const { data, error, refreshing, refresh } = useResource(
    () => createDocumentAccessClient(connection.transport).getDocumentPermissions(path),
    { key: path },
  )
  // Newly read rules go before those of the opener. A final failure hides both, so the error with
  // its retry takes their place; after any other failure the known rules stay on screen, but no
  // longer count as the newest.
  const known = isFinalFailure(error) ? null : (data ?? rules)
  return (
    <AppModal
      className="access-dialog"
      ariaLabel={`${title} access`}
      title={title}
      icon={<Lock />}
      description="Manage who can access this document."
      closeLabel="Close access settings"
      closeOnBackdrop
      onClose={closeDocumentAccess}
    >
      {known && (
        <KnownRules
          connection={connection}
          path={path}
          rules={known}
          isNewest={!error && !refreshing}
          onSaved={() => {
            // The opener hears of the change before the dialog starts to read again, and does not
            // wait for that read.
            onChanged?.()
            // A saved change stays pending until a read has ended without an error, so this read
            // is what frees the controls.
            void refresh()
          }}
        />
      )}
      {!known && !error && <WaitingCard />}
      {!known && error && (
        <ReadFailure
          text={failureMessage(error, 'Unable to load access settings.')}
          onRetry={() => void refresh()}
        />
      )}
    </AppModal>
  )
}

interface KnownRulesProps extends Pick<OpenedAccess, 'connection' | 'path'>, ReadRules {}

/**
 * Calls useRuleChanges above all the controls, so that one pending change blocks every one of
 * them. For rules of the kind 'other' there is no list of people, only the lock on moving.
 */
function KnownRules({ connection, path, ...read }: KnownRulesProps) {
  const changes = useRuleChanges(connection, path, read)
  const { rules } = read
  const { canManage, moveLocked, agentReadOnly } = rules
  const { error, isBusy, isReadingAgain, shown, changeLock } = changes
  // Disabled is either false or the sentence that says why, not a plain true.
  const pressable = { disabled: !canManage && NEEDS_FULL_CONTROL, waiting: isBusy }
  return (
    <>
      {!canManage && <p className="people-note">You have read-only access to these settings.</p>}
      {rules.kind === 'other' ? (
        <AccessSwitch
          title="Lock moving & renaming"
          label="Lock moving and renaming"
          note="Only Full control can move, rename, or delete this file."
          checked={shown('moveLocked', moveLocked)}
          {...pressable}
          onChange={(next) => changeLock({ moveLocked: next })}
        />
      ) : canManage ? (
        <ManagedRules {...{ connection, path, rules, changes }} />
      ) : (
        <AccessRules {...{ path, rules, changes }} known={NOBODY} />
      )}
      <AccessSwitch
        title="Disable Agent editing"
        note="Agents can still read this file, but they can’t edit, rename, move, or delete it."
        checked={shown('agentReadOnly', agentReadOnly ?? false)}
        {...pressable}
        onChange={(next) => changeLock({ agentReadOnly: next })}
      />
      {error && (
        <FormMessage className="access-message" role="alert">
          {error}
        </FormMessage>
      )}
      {isReadingAgain && (
        <FormMessage className="access-message access-message--late" tone="neutral" role="status">
          Saved. Reading the access rules again…
        </FormMessage>
      )}
    </>
  )
}

/**
 * Readers who cannot manage the document get no people search, so labels fall back to what the
 * rules carry. Kept outside the component, it is the same map on each render.
 */
const NOBODY = new Map<string, never>()

/**
 * A component of its own because usePeopleSearch is a hook: it must not be called conditionally,
 * and only managers need it.
 */
function ManagedRules({
  connection,
  ...rules
}: { connection: Connection } & Omit<Parameters<typeof AccessRules>[0], 'known'>) {
  // One search serves both children: the picker shows its matches, and the list takes names from
  // the people it knows.
  const { search, state } = usePeopleSearch(connection)
  return (
    <>
      <NewAccessRule {...rules} search={search} found={state} />
      <AccessRules {...rules} known={state.known} />
    </>
  )
}

interface AccessSwitchProps extends Pressable {
  title: string
  /** Names the switch, where its title does not. */
  label?: string
  /**
   * Linked to the toggle as its description, so it is more than visible text.
   */
  note: string
  checked: boolean
  onChange(checked: boolean): void
}

function AccessSwitch({ title, label, note, ...toggle }: AccessSwitchProps) {
  // The dialog can show two switches at once, and a fixed id would tie both to the same note.
  const noteId = useId()
  return (
    <div className="access-switch">
      <div>
        <b>{title}</b>
        <p id={noteId}>{note}</p>
      </div>
      <SlideToggle {...toggle} label={label ?? title} aria-describedby={noteId} />
    </div>
  )
}
