/*
 * Lists the access rules of a document: the default for the Space, the creator if one is known,
 * then one row for each grant. What the selects display comes from the shared changes object, so a
 * choice just made appears before the rules have been read again. Changes to the default go out as
 * a lock, those to a grant as requests of their own, and while one is pending the controls here
 * wait.
 */
import { X } from 'lucide-react'
import { choiceOf } from '@renderer/kit/controls/choiceOf'
import { classNames } from '@renderer/kit/controls/classNames'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Select } from '@renderer/kit/controls/Select'
import type { WorkspacePerson } from '@renderer/services/loomwell/access/workspacePeople'
import type { DocumentPermissions } from '@renderer/services/loomwell/knowledge/documentAccess'
import { useCurrentUser } from '@renderer/services/session/currentUser'
import { PersonRow } from '../people/PersonRow'
import {
  DEFAULT_LEVELS,
  labelOfGrant,
  labelOfPerson,
  LEVELS,
  NEEDS_FULL_CONTROL,
} from './accessLevels'
import type { RuleChanges } from './useRuleChanges'

interface AccessRulesProps {
  path: string
  /**
   * Comes from the caller, which uses the same object for its own switches, so a change made there
   * makes this list wait too.
   */
  rules: DocumentPermissions
  changes: RuleChanges
  /**
   * People by user id, used for labels only; with an empty map the names come from the rules
   * themselves.
   */
  known: ReadonlyMap<string, WorkspacePerson>
}

/** Who may do what with a document: everybody in the Space, then those with a rule of their own. */
export function AccessRules({ path, rules, changes, known }: AccessRulesProps) {
  const ownId = useCurrentUser()?.id
  const { canManage, creatorUserId, creatorLabel, grants } = rules
  // Controls go by name: the default uses its lock property, a grant its id. If grant g1 is
  // read_only and somebody picks edit, shown('g1', 'read_only') gives edit until the saved rules
  // are read again, or read_only once more if the request fails.
  const { isBusy, shown, change, changeLock } = changes
  // A creator without a user id still gets a row if the rules carry a label.
  const hasCreator = Boolean(creatorUserId ?? creatorLabel)
  return (
    <ul
      className={classNames('access-rules', !canManage && 'access-rules--fixed')}
      aria-label="Access rules"
    >
      <PersonRow label="Everyone in this Space">
        <Select
          appearance="plain"
          aria-label="Default level for Space members"
          {...choiceOf(DEFAULT_LEVELS, shown('defaultLevel', rules.defaultLevel))}
          disabled={!canManage && NEEDS_FULL_CONTROL}
          waiting={isBusy}
          onChange={(defaultLevel) => changeLock({ defaultLevel })}
        />
      </PersonRow>
      {hasCreator && (
        <PersonRow
          label={labelOfPerson(creatorUserId, known, creatorLabel)}
          isOwn={creatorUserId === ownId}
        >
          <span className="people-fixed">Full control</span>
        </PersonRow>
      )}
      {grants.map((grant) => {
        // The own row is marked only for a grant to a user; one to a Space role is not marked,
        // even if the reader holds that role.
        const { id, level, subjectType, subjectUserId } = grant
        // Also goes into the names of the select and the remove button, which tells the rows apart
        // for screen readers.
        const label = labelOfGrant(grant, known)
        return (
          <PersonRow
            key={id}
            label={label}
            isOwn={subjectType === 'user' && subjectUserId === ownId}
          >
            <Select
              appearance="plain"
              aria-label={`Level for ${label}`}
              {...choiceOf(LEVELS, shown(id, level))}
              disabled={!canManage && NEEDS_FULL_CONTROL}
              waiting={isBusy}
              onChange={(value) =>
                void change({ control: id, value }, (client) =>
                  client.changeDocumentGrant(path, id, value),
                )
              }
            />
            {canManage && (
              <IconButton
                variant="borderless"
                size="xs"
                aria-label={`Remove ${label}`}
                title={`Remove ${label}`}
                waiting={isBusy}
                onClick={() =>
                  void change({ control: `remove ${id}` }, (client) =>
                    client.removeDocumentGrant(path, id),
                  )
                }
              >
                <X />
              </IconButton>
            )}
          </PersonRow>
        )
      })}
      {!hasCreator && grants.length === 0 && (
        <li className="people-note">No access rules yet — everyone follows the default above.</li>
      )}
    </ul>
  )
}
