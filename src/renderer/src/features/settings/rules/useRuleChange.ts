import { useState } from 'react'
import type {
  AutoReviewRule,
  AutoReviewRulesApi,
  RuleScope,
} from '@renderer/services/loomwell/autoReviewRules/rulesClient'
import { isOutcomeUnknown, isRefusal } from '@renderer/services/loomwell/transport'
import {
  useDeploymentSaving,
  wordDeploymentFailure,
} from '@renderer/services/saving/useDeploymentSaving'

const GONE = [404, 409]

/** Whether a colleague was quicker: the rule is another by now, or there is none. */
const isOutdated = (failure: unknown) => isRefusal(failure) && GONE.includes(failure.httpStatus)

export interface RuleChange {
  api: AutoReviewRulesApi
  scope: RuleScope
  /** Null for a new rule of the company. */
  rule: AutoReviewRule | null
  /** All that were there when this began. */
  rules: readonly AutoReviewRule[]
}

/** Changes one rule. What a colleague has made of it meanwhile is read, so that people decide with that in view. */
export function useRuleChange({ api, scope, rule, rules }: RuleChange) {
  const [known] = useState(() => new Set(rules.map(({ rule_id }) => rule_id)))
  const [newest, setNewest] = useState(rule)
  const [overtaken, setOvertaken] = useState<'changed' | 'deleted' | null>(null)
  const saving = useDeploymentSaving('Auto Review rule', {
    // A browser may send a change twice when its connection breaks: the second time it is outdated.
    isUnknown: (cause) => isOutdated(cause) || isOutcomeUnknown(cause),
    failure: (cause) => {
      if (isOutdated(cause)) return ''
      return isRefusal(cause) ? 'Could not save this change.' : wordDeploymentFailure(cause)
    },
  })

  async function readAnew(signal: AbortSignal) {
    const current = await api.list(scope, false, signal)
    const found = current.find(({ rule_id }) => rule_id === newest?.rule_id)
    setNewest(found ?? null)
    setOvertaken(found ? 'changed' : 'deleted')
  }
  const noticing =
    (write: (signal: AbortSignal) => Promise<unknown>) => async (signal: AbortSignal) => {
      try {
        await write(signal)
      } catch (failure) {
        if (isOutdated(failure)) await readAnew(signal)
        throw failure
      }
    }

  const add = (text: string) =>
    saving.save((signal) => api.createCompany(text, signal), {
      hasArrived: async (signal) =>
        (await api.list(scope, false, signal)).some(
          (each) => each.text === text && !known.has(each.rule_id),
        ),
    })

  return {
    ...saving,
    /** As it is now, as far as anybody knows. */
    newest,
    overtaken,
    write(text: string): Promise<boolean> {
      if (!newest) return add(text)
      return saving.save(
        noticing((signal) => api.edit(scope, newest, text, signal)),
        {
          hasArrived: async (signal) =>
            (await api.list(scope, false, signal)).some(
              (each) =>
                each.rule_id === newest.rule_id &&
                each.revision > newest.revision &&
                each.text === text,
            ),
        },
      )
    },
    async remove(): Promise<boolean> {
      if (!newest) return true
      return saving.save(
        noticing((signal) => api.remove(scope, newest, signal)),
        {
          done: 'Auto Review rule deleted.',
          hasArrived: async (signal) =>
            !(await api.list(scope, false, signal)).some(
              ({ rule_id }) => rule_id === newest.rule_id,
            ),
        },
      )
    },
  }
}
