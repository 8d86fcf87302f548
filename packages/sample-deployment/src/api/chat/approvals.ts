/*
 * Lets a signed-in user read and switch the approval mode of a conversation and decide on the
 * proposals that wait in it. The conversation routes first look up the conversation for that user
 * and then work on the record they get back. A client reads approval_policy_generation from the
 * status and returns it with a switch, so a switch based on an outdated state ends in a conflict.
 * Decisions go through chats.settle and are then passed on to data.decided.
 */
import { z } from 'zod'
import { knowledgeBinding, requireBinding } from '../../approvals/bindings.ts'
import { changeApproveMode } from '../../data/chats.ts'
import { conflict, invalid } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'
import { approveMode, CONVERSATION } from './conversations.ts'

/** Who approves what an agent wants to change: a person, a reviewing model, or nobody. */
export function approvalRoutes({ signedIn }: Routes, { data, settings }: World) {
  const { chats } = data
  // Both flags come from the same setting, so they cannot differ. As a function it reads the
  // setting anew for each answer.
  const autoReview = () => ({ configured: settings.autoReview, acknowledged: settings.autoReview })

  signedIn.get(`${CONVERSATION}/approve-status`, {}, ({ param, user }) => {
    const conversation = chats.conversation(param('conversationId'), user)
    return {
      approve_mode: conversation.approve_mode,
      auto_review: autoReview(),
      switching_available: true,
      approval_policy_generation: conversation.approval_policy_generation,
      pending_human_proposals: conversation.pending_proposals,
      pending_background_approvals: data.runs.pendingApprovals(conversation.id),
      active_turn: conversation.active_turn,
    }
  })
  const newMode = z.strictObject({
    approve_mode: approveMode,
    expected_policy_generation: z.int(),
  })
  signedIn.post(`${CONVERSATION}/approve-mode`, { body: newMode }, ({ body, param, user }) => {
    const conversation = chats.conversation(param('conversationId'), user)
    if (body.expected_policy_generation !== conversation.approval_policy_generation) {
      throw conflict('The approval settings were changed elsewhere')
    }
    // The schema accepts auto_review on every deployment. Whether there is a reviewer is a matter
    // of settings, so it is checked here, before the mode changes.
    if (body.approve_mode === 'auto_review' && !settings.autoReview) {
      throw invalid('approve_mode', 'This deployment has no reviewer')
    }
    changeApproveMode(conversation, body.approve_mode, data.decided)
    return {
      approve_mode: conversation.approve_mode,
      approval_policy_generation: conversation.approval_policy_generation,
    }
  })
  signedIn.get('/auto-review-status', {}, autoReview)

  const decision = z.strictObject({
    decision: z.enum(['allow', 'deny']),
    native_main_binding: knowledgeBinding.optional(),
  })
  signedIn.post(
    `${CONVERSATION}/proposals/:proposalId/decision`,
    { body: decision },
    ({ body, param, user }) => {
      const conversation = chats.conversation(param('conversationId'), user)
      const id = param('proposalId')
      // Only an allow has to bring a binding that requireBinding accepts; a deny goes through
      // without one.
      const decided = chats.settle(conversation, id, (proposal) => {
        if (body.decision === 'allow') requireBinding(proposal, body.native_main_binding)
      })
      // Runs after settle has returned, so nothing is reported when settle throws.
      data.decided(id, body.decision)
      return { ...decided, state: body.decision === 'allow' ? 'allowed' : 'denied' }
    },
  )
}
