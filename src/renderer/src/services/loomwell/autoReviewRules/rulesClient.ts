import { flag, having, nullable, text, wholeNumber, type Checked } from '@shared/json/checks'
import { formQuery } from '@shared/loomwellProtocol'
import { admitRows } from '../invalidAnswer'
import { requestOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'

const isRule = having({
  rule_id: text,
  /** Raised by every change. */
  revision: wholeNumber(),
  text,
  /** Null for a rule of the company. */
  owner_user_id: nullable(text),
  deleted: flag,
})
/** What an automatic review goes by when it decides in place of a person. */
export type AutoReviewRule = Checked<typeof isRule>

const isRuleVersion = having({
  revision: wholeNumber(),
  changed_at: text,
  actor_user_id: text,
  text,
  deleted: flag,
})
export type AutoReviewRuleVersion = Checked<typeof isRuleVersion>

const isFoundUser = having({ id: text, label: text })

/** One's own rules together with those of the company, the company's alone, or those of somebody else. */
export type RuleScope = 'mine' | 'company' | { userId: string }

export type AutoReviewRulesApi = ReturnType<typeof createAutoReviewRulesApi>

/** Changes name the revision that was seen: HTTP status 409 says that the rule is another by now. */
export function createAutoReviewRulesApi(transport: LoomwellTransport) {
  const request = requestOf(transport, { cache: 'no-store' })
  const pathOf = (scope: RuleScope) => {
    const place = typeof scope === 'string' ? scope : `users/${encodeURIComponent(scope.userId)}`
    return `/auto-review-rules/${place}` as const
  }
  const rulePath = (scope: RuleScope, { rule_id }: AutoReviewRule) =>
    `${pathOf(scope)}/${encodeURIComponent(rule_id)}` as const
  const read = (path: `/${string}`, signal?: AbortSignal) =>
    request(`GET ${path}`, {}, undefined, { signal })

  return {
    list: async (scope: RuleScope, archived: boolean, signal?: AbortSignal) =>
      admitRows(await read(`${pathOf(scope)}${formQuery({ archived })}`, signal), isRule),
    history: async (scope: RuleScope, rule: AutoReviewRule, signal?: AbortSignal) =>
      admitRows(await read(`${rulePath(scope, rule)}/history`, signal), isRuleVersion),
    /** Finds people by part of their name or e-mail address. */
    users: async (query: string, signal?: AbortSignal) =>
      admitRows(await read(`/auto-review-rules/users${formQuery({ query })}`, signal), isFoundUser),

    createCompany: (ruleText: string, signal?: AbortSignal) =>
      request('POST /auto-review-rules/company', {}, { text: ruleText }, { signal }),
    edit(scope: RuleScope, rule: AutoReviewRule, ruleText: string, signal?: AbortSignal) {
      const body = { revision: rule.revision, text: ruleText }
      return request(`PATCH ${rulePath(scope, rule)}`, {}, body, { signal })
    },
    remove(scope: RuleScope, rule: AutoReviewRule, signal?: AbortSignal) {
      const query = formQuery({ revision: rule.revision })
      return request(`DELETE ${rulePath(scope, rule)}${query}`, {}, undefined, { signal })
    },
  }
}
