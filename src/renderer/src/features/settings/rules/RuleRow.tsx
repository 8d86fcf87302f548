/*
 * Renders one rule with its actions and, when opened, its past versions. The parent owns the
 * copied and open states, and the row reports clicks through callbacks. Which buttons appear
 * depends on the scope of the list together with the owner of the rule. `RuleHistory` is mounted
 * only while open, so versions are not requested for rows that stay closed.
 */
import { useId } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { dateAndTime } from '@renderer/kit/lib/dateAndTime'
import { ListRest } from '@renderer/kit/settings/ListRest'
import type {
  AutoReviewRule,
  AutoReviewRulesApi,
  AutoReviewRuleVersion,
  RuleScope,
} from '@renderer/services/loomwell/autoReviewRules/rulesClient'
import { useResource } from '@renderer/services/reading/useResource'

interface RuleRowProps {
  api: AutoReviewRulesApi
  scope: RuleScope
  rule: AutoReviewRule
  /**
   * Both flags come from the parent, which holds one rule ID for each. At most one row shows
   * 'Copied' and one shows its history.
   */
  isCopied: boolean
  isHistoryOpen: boolean
  onToggleHistory(): void
  onCopyId(): void
  onEdit(): void
  onDelete(): void
}

export function RuleRow(props: RuleRowProps) {
  const { api, scope, rule, isCopied, isHistoryOpen, ...actions } = props
  // Names the button group by the rule's text, so a screen reader can tell apart the identical
  // buttons of different rows.
  const textId = useId()
  // A rule without an owner belongs to the company.
  const isPersonal = rule.owner_user_id !== null
  // A personal list also contains company rules, which cannot be changed from there. In the 'mine'
  // scope a rule with an owner may be edited and one without may not; with a `userId` scope
  // nothing may be. Deleted rules are read-only in every scope.
  const mayChange = !rule.deleted && (scope === 'company' || (scope === 'mine' && isPersonal))
  // History follows a wider rule than editing: it is missing only for company rules in the 'mine'
  // list, so deleted rules and those of another person can still be looked into.
  return (
    <li className="rule">
      <small>{isPersonal ? 'Personal rule' : 'Company rule'}</small>
      <p id={textId} className="rule-text">
        {rule.text}
      </p>
      <div className="rule-actions" role="group" aria-labelledby={textId}>
        <Button variant="ghost" size="xs" title={rule.rule_id} onClick={actions.onCopyId}>
          {isCopied ? 'Copied' : 'Copy ID'}
        </Button>
        {(scope !== 'mine' || isPersonal) && (
          <Button
            variant="ghost"
            size="xs"
            aria-expanded={isHistoryOpen}
            onClick={actions.onToggleHistory}
          >
            History
          </Button>
        )}
        {mayChange && (
          <>
            <Button variant="ghost" size="xs" onClick={actions.onEdit}>
              Edit
            </Button>
            <Button variant="ghost" size="xs" onClick={actions.onDelete}>
              Delete
            </Button>
          </>
        )}
      </div>
      {isHistoryOpen && <RuleHistory api={api} scope={scope} rule={rule} />}
    </li>
  )
}

function RuleHistory({ api, scope, rule }: Pick<RuleRowProps, 'api' | 'scope' | 'rule'>) {
  // An edit gives the rule another revision, which is passed on here so that an open history
  // follows it.
  const history = useResource((signal) => api.history(scope, rule, signal), {
    revision: rule.revision,
  })
  // Empty until an answer comes; `ListRest` below shows loading, failure or that there are no
  // changes.
  const versions = history.data ?? []
  return (
    <>
      <ol className="rule-history" aria-label="Rule history">
        {versions.map((version) => (
          <li key={version.revision}>
            <small>
              {[timeOf(version), whatHappened(version), version.actor_user_id].join(' · ')}
            </small>
            <p className="rule-text">{version.text}</p>
          </li>
        ))}
      </ol>
      <ListRest
        isLoading={history.loading}
        isAnswered={history.data !== null}
        hasItems={versions.length > 0}
        error={history.error && 'Could not load rule history.'}
        texts={{ loading: 'Loading history…', empty: 'No changes are known.' }}
        onRetry={() => void history.refresh()}
      />
    </>
  )
}

function timeOf({ changed_at }: AutoReviewRuleVersion): string {
  const time = new Date(changed_at)
  // A timestamp that `Date` cannot parse has NaN as its time. It is then shown as it was received,
  // so the entry still says something about when.
  return Number.isNaN(time.getTime()) ? changed_at : dateAndTime.format(time)
}

/**
 * Deletion is tested first, because a deleted version carries a revision number too and would
 * otherwise read as 'Edited'. Without it, revision 1 is 'Created' and 2 or higher 'Edited'.
 */
function whatHappened({ deleted, revision }: AutoReviewRuleVersion): string {
  if (deleted) return 'Deleted'
  return revision === 1 ? 'Created' : 'Edited'
}
