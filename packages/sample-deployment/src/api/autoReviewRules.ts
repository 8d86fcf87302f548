/*
 * Lists, edits and records the history of review rules, and takes decisions on rules proposed in a
 * chat. The owner of a rule is a user id, or null for the company, and this value tells the rule
 * store whose rules are meant. Personal and company rules share one set of route definitions that
 * differ in permission and owner. A proposal is settled in its conversation first and becomes a
 * personal rule only if the person saves it.
 */
import { z } from 'zod'
import { RULE_TOOL } from '../approvals/proposal.ts'
import { conflict, notFound } from '../http/errors.ts'
import type { PersonalCall, Routes } from '../http/routes.ts'
import { wholeNumber } from '../http/schemas.ts'
import type { World } from '../world.ts'

const RULES = '/auto-review-rules'

/** Rules of the company, which go first, and rules that people confirmed for themselves. */
export function autoReviewRuleRoutes({ holding, signedIn }: Routes, { data }: World) {
  const { chats, people, rules } = data
  const company = holding('manage_company_rules')
  const reviewers = holding('view_user_rules')

  // Query values arrive as text, so the two words are turned into a boolean. The parameter is
  // required.
  const listQuery = z.strictObject({
    archived: z.enum(['true', 'false']).transform((value) => value === 'true'),
  })
  // Active company rules come before the person's own. The archive shows only personal ones;
  // archived company rules have their own route.
  signedIn.get(`${RULES}/mine`, { query: listQuery }, ({ query: { archived }, user }) => [
    ...(archived ? [] : rules.of(null, false)),
    ...rules.of(user.id, archived),
  ])
  company.get(`${RULES}/company`, { query: listQuery }, ({ query }) =>
    rules.of(null, query.archived),
  )
  // An empty search is refused because it would match everyone.
  const search = z.strictObject({ query: z.string().min(1).max(254) })
  reviewers.get(`${RULES}/users`, { query: search }, ({ query }) => {
    const words = query.query.toLowerCase()
    return people
      .map(({ email, full_name, id }) => ({
        id,
        label: full_name ? `${full_name} (${email})` : email,
      }))
      .filter(({ label }) => label.toLowerCase().includes(words))
  })
  reviewers.get(`${RULES}/users/:userId`, { query: listQuery }, ({ param, query }) =>
    rules.of(data.person(param('userId')).id, query.archived),
  )
  reviewers.get(`${RULES}/users/:userId/:ruleId/history`, {}, ({ param }) =>
    rules.history(param('userId'), param('ruleId')),
  )

  const edited = z.strictObject({ revision: z.int(), text: z.string() })
  const removed = z.strictObject({ revision: wholeNumber })
  // The owner comes from the signed-in call or is fixed to null, not from the path, so these
  // routes cannot be pointed at another person's rules.
  const scopes = [
    { door: signedIn, path: `${RULES}/mine`, owner: ({ user }: PersonalCall) => user.id },
    { door: company, path: `${RULES}/company`, owner: () => null },
  ]
  for (const { door, owner, path } of scopes) {
    door.get(`${path}/:ruleId/history`, {}, (call) =>
      rules.history(owner(call), call.param('ruleId')),
    )
    // The revision goes along with the change, so the store knows which state of the rule the
    // caller had seen.
    door.patch(`${path}/:ruleId`, { body: edited }, (call) => {
      const { revision, text } = call.body
      rules.change(owner(call), call.param('ruleId'), revision, call.user, text)
    })
    // The same change without a text stands for removal. The revision travels in the query here,
    // as a delete has no body.
    door.delete(`${path}/:ruleId`, { query: removed }, (call) =>
      rules.change(owner(call), call.param('ruleId'), call.query.revision, call.user),
    )
  }
  company.post(`${RULES}/company`, { body: z.strictObject({ text: z.string() }) }, (call) =>
    rules.add(call.body.text, null, call.user),
  )

  const decision = z.strictObject({ decision: z.enum(['save', 'decline']), text: z.string() })
  signedIn.post(
    `${RULES}/proposals/:proposalId/decision`,
    { body: decision },
    ({ body: { decision: given, text }, param, user }) => {
      const id = param('proposalId')
      // Searches only the person's own conversations, so the id of someone else's proposal is
      // answered like one that no longer waits.
      const conversation = chats.conversations.find(
        ({ pending_proposals, user_id }) =>
          user_id === user.id && pending_proposals.some((proposal) => proposal.id === id),
      )
      if (!conversation) throw notFound('This rule no longer waits for a decision')
      // The text must equal the proposed one exactly, for declining as well, so a decision cannot
      // slip in other wording.
      chats.settle(conversation, id, ({ preview_json, tool_name }) => {
        if (tool_name !== RULE_TOOL) throw notFound('This is no rule')
        if (preview_json['text'] !== text) throw conflict('This is not the text that was proposed')
      })
      // Runs after settling, so a refusal there leaves no rule behind.
      if (given === 'save') rules.add(text, user.id, user)
      data.decided(id, given === 'save' ? 'allow' : 'deny')
      return { decision: given }
    },
  )
}
