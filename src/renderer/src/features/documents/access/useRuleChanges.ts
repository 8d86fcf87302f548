import { useState } from 'react'
import {
  createDocumentAccessClient,
  type DocumentAccessClient,
  type DocumentLock,
  type DocumentPermissions,
} from '@renderer/services/loomwell/knowledge/documentAccess'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'

interface PendingChange {
  /** The control that was changed, and what it shows until the rules are read again. */
  control: string
  value?: string | boolean
  isSaved: boolean
}

export interface ReadRules {
  rules: DocumentPermissions
  /** They are not being read again, and the last read has not failed. */
  isNewest: boolean
  /** Has the rules read again. */
  onSaved(): void
}

/**
 * Changes the rules of one document, one change at a time. The next one waits until the rules have been
 * read again: it sends values of them along.
 */
export function useRuleChanges(
  { transport }: Connection,
  path: string,
  { rules, isNewest, onSaved }: ReadRules,
) {
  const [pending, setPending] = useState<PendingChange | null>(null)
  if (pending?.isSaved && isNewest) setPending(null)
  const [error, setError] = useState('')

  /** Whether the deployment has made the change. */
  async function change(
    { control, value }: Pick<PendingChange, 'control' | 'value'>,
    send: (client: DocumentAccessClient) => Promise<void>,
  ): Promise<boolean> {
    setError('')
    setPending({ control, value, isSaved: false })
    try {
      await send(createDocumentAccessClient(transport))
    } catch (failure) {
      setError(formatLoomwellError(failure))
      setPending(null)
      return false
    }
    setPending({ control, value, isSaved: true })
    onSaved()
    return true
  }

  return {
    error,
    setError,
    change,
    isBusy: pending !== null,
    isReadingAgain: pending?.isSaved === true,
    /** What a control shows: what was just chosen in it, else what the rules say. */
    shown: <Value extends string | boolean>(control: string, stored: Value): Value =>
      pending?.control === control ? ((pending.value as Value | undefined) ?? stored) : stored,
    changeLock(part: Partial<DocumentLock>) {
      const [entry] = Object.entries(part)
      if (!entry) return
      const { defaultLevel, moveLocked, agentReadOnly } = rules
      const lock = { defaultLevel, moveLocked, agentReadOnly: agentReadOnly ?? false, ...part }
      const [control, value] = entry
      void change({ control, value }, (client) => client.updateDocumentLock(path, lock))
    },
  }
}

export type RuleChanges = ReturnType<typeof useRuleChanges>
