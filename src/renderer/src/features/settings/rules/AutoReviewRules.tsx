/*
 * Lists the Auto Review rules of one scope and opens the dialogs that change them.
 * `AutoReviewRules` waits for a connection, then `Rules` makes an API client from it and reads
 * either the active or the deleted rules. Rows hold no state of their own for copying, history or
 * editing: they call back, and `Rules` keeps which rule is concerned. When a dialog closes, the
 * list is read again, so rows change through the server's answer and not by local edits.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { copyText } from '@renderer/kit/lib/copyText'
import { Button } from '@renderer/kit/controls/Button'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { RefreshButton } from '@renderer/kit/settings/RefreshButton'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { type Notice, SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import {
  type AutoReviewRule,
  createAutoReviewRulesApi,
  type RuleScope,
} from '@renderer/services/loomwell/autoReviewRules/rulesClient'
import { isNotOffered } from '@renderer/services/loomwell/transport'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { useResource } from '@renderer/services/reading/useResource'
import { DeleteRuleDialog, RuleTextDialog } from './RuleDialogs'
import { RuleRow } from './RuleRow'
import './AutoReviewRules.css'

interface AutoReviewRulesProps {
  /**
   * Either 'mine', 'company' or an object with a `userId`, for looking at another person's rules.
   */
  scope: RuleScope
  /** The first heading of its page. */
  isFirst?: boolean
}

export function AutoReviewRules(props: AutoReviewRulesProps) {
  const connection = useConnection()
  // Nothing is rendered without a connection, so `Rules` can rely on having one from its first
  // render.
  return connection && <Rules {...props} connection={connection} />
}

/**
 * A text editor with a null rule writes a new one. Deleting needs an existing rule, so null is not
 * allowed there.
 */
type Editor =
  | { kind: 'text'; rule: AutoReviewRule | null }
  | { kind: 'delete'; rule: AutoReviewRule }

function Rules({ scope, isFirst, connection }: AutoReviewRulesProps & { connection: Connection }) {
  // The initializer runs once per mount, so rows and dialogs get the same client on every render.
  const [api] = useState(() => createAutoReviewRulesApi(connection.transport))
  const [isArchive, setIsArchive] = useState(false)
  // One value for both dialogs, so they can never be open together.
  const [editor, setEditor] = useState<Editor | null>(null)
  // Holds a single rule ID: copying another rule's ID turns the earlier button back to 'Copy ID'.
  const [copied, setCopied] = useState<string>()
  /** The rule whose history is open. */
  const [opened, setOpened] = useState<string>()
  const [notice, setNotice] = useState<Notice | null>(null)
  // Switching between active and deleted rules changes the key. The remembered name also needs the
  // scope, which may be an object, so it is written as JSON: company rules that are active give
  // `rules ["company",false]`.
  const list = useResource((signal) => api.list(scope, isArchive, signal), {
    key: String(isArchive),
    remembered: `rules ${JSON.stringify([scope, isArchive])}`,
  })
  // An empty array stands in until there is an answer. `ListRest` is therefore told separately
  // whether data is null, or 'No active rules.' could not be told from no answer yet.
  const rules = list.data ?? []
  // What both dialogs share. The rule is null for a new one as well as with no editor open, but no
  // dialog is mounted in the second case.
  const change = { api, scope, rules, rule: editor?.rule ?? null }

  // Clears an earlier failure first, so that the notice tells of the latest attempt.
  async function copyId({ rule_id }: AutoReviewRule) {
    setNotice(null)
    try {
      await copyText(rule_id)
      // Reached only if copying succeeded. After a failure, the row copied before keeps its
      // 'Copied' label.
      setCopied(rule_id)
    } catch {
      setNotice({ kind: 'error', message: 'Could not copy the rule ID.' })
    }
  }
  // Reads the list again after a cancel, too: a dialog may have found out that a colleague changed
  // the rule, which the rows do not show yet.
  function close() {
    setEditor(null)
    void list.refresh()
  }

  // The 'mine' scope has no actions, so its list stays on active rules. Another person's rules can
  // be refreshed and switched to deleted ones, but adding is left to the company scope, and there
  // only in the active list and while it has no error.
  return (
    <SettingsGroup
      isFirst={isFirst}
      title={scope === 'company' ? 'Company rules' : 'Auto Review rules'}
      caption={
        scope === 'mine'
          ? 'Company rules take precedence. Ask in Chat to propose a personal rule.'
          : undefined
      }
      actions={
        scope !== 'mine' && (
          <>
            <Button onClick={() => setIsArchive(!isArchive)}>
              {isArchive ? 'Show active' : 'Show deleted'}
            </Button>
            {scope === 'company' && !isArchive && !list.error && (
              <Button variant="primary" onClick={() => setEditor({ kind: 'text', rule: null })}>
                <Plus />
                Add company rule
              </Button>
            )}
            <RefreshButton
              isRefreshing={list.refreshing && !list.loading}
              onRefresh={() => void list.refresh()}
            />
          </>
        )
      }
    >
      <ul className="rules">
        {rules.map((rule) => (
          <RuleRow
            key={rule.rule_id}
            api={api}
            scope={scope}
            rule={rule}
            isCopied={copied === rule.rule_id}
            isHistoryOpen={opened === rule.rule_id}
            onToggleHistory={() => setOpened(opened === rule.rule_id ? undefined : rule.rule_id)}
            onCopyId={() => void copyId(rule)}
            onEdit={() => setEditor({ kind: 'text', rule })}
            onDelete={() => setEditor({ kind: 'delete', rule })}
          />
        ))}
      </ul>
      <ListRest
        isLoading={list.loading}
        isAnswered={list.data !== null}
        hasItems={rules.length > 0}
        error={
          list.error &&
          (isNotOffered(list.error)
            ? 'Auto Review rules are not available on this Deployment.'
            : 'Could not load Auto Review rules.')
        }
        texts={{
          loading: 'Loading rules…',
          empty: `No ${isArchive ? 'deleted' : 'active'} rules.`,
        }}
        onRetry={() => void list.refresh()}
      />
      {editor?.kind === 'text' && (
        <RuleTextDialog {...change} connection={connection} onClose={close} />
      )}
      {editor?.kind === 'delete' && <DeleteRuleDialog {...change} onClose={close} />}
      <SettingsNotice notice={notice} />
    </SettingsGroup>
  )
}
