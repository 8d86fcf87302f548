/*
 * Prepares letters as staged drafts in the deployment's data and shows each step as a completed
 * tool call. Composing stores two drafts for the conversation; revising takes the first one still
 * staged there, or composes when there is none. A draft's revision counts its changes and has to
 * be raised before the change is shown.
 */
import type { EmailDraft } from '../../data/emailDrafts.ts'
import { fillDates } from '../../dates.ts'
import { newId } from '../../ids.ts'
import { storyText } from '../texts.ts'
import type { ChatAgent } from './chatAgent.ts'

const signatureOf = (name: string) => `<p>${name}<br>Northlight, Lisbon</p>`

/**
 * Reads id and revision from the draft at the time of the call, so the draft must be stored and up
 * to date by then.
 */
const writtenBy = (agent: ChatAgent, draft: EmailDraft, tool: string, message: string) =>
  agent.run({
    activity: 'tool_call',
    tool,
    message,
    action: 'completed',
    draft_id: draft.id,
    draft_revision: String(draft.revision),
  })

/** Prepares two e-mails for the person to review. */
export async function composeEmails(agent: ChatAgent) {
  const { emailDrafts } = agent.world.data
  // The first line of the text is the subject and the rest is the letter; trim removes the blank
  // lines between them. Dates are filled in before the split, so they work in both.
  const [subject = '', ...body] = fillDates(storyText('letter'), agent.now()).split('\n')
  const letter = body.join('\n').trim()
  // Each call makes its own id and its own arrays, so a file attached to one letter does not turn
  // up in the other.
  const draft = (more: Partial<EmailDraft>): EmailDraft => ({
    id: newId(),
    user_id: agent.user.id,
    conversation_id: agent.conversation.id,
    provider: 'gmail',
    status: 'staged',
    revision: 1,
    to: ['clara@lumen-porto.example'],
    cc: [],
    bcc: [],
    subject,
    bodyMarkdown: letter,
    signatureState: 'ready',
    attachments: [],
    ...more,
  })
  const drafts = [
    draft({ signaturePreviewHtml: signatureOf(agent.user.full_name ?? agent.user.email) }),
    draft({
      provider: 'outlook',
      to: ['hello@ljusbutiken.example'],
      cc: ['tomas@northlight.example'],
      bodyMarkdown: letter.replace('Clara', 'Elsa'),
      signatureState: 'unsupported',
    }),
  ]
  await agent.read('How we write.md')
  for (const each of drafts) {
    // Stored before it is shown, so that the activity's draft_id leads to a record. The Gmail
    // draft goes first, which makes it the one that reviseEmail finds.
    emailDrafts.push(each)
    const tool = each.provider === 'gmail' ? 'composeGmail' : 'composeOutlook'
    await writtenBy(agent, each, tool, each.subject)
  }
  await agent.say(
    'Two letters are ready, one for Porto and one for Stockholm. Nothing has been sent.',
  )
}

/** Changes the first letter that waits here, and encloses the price list. */
export async function reviseEmail(agent: ChatAgent) {
  const { emailDrafts } = agent.world.data
  const draft = emailDrafts.find(
    ({ conversation_id, status }) =>
      conversation_id === agent.conversation.id && status === 'staged',
  )
  // Ends after composing: the new letters get no price list until the person asks again.
  if (!draft) return composeEmails(agent)
  draft.bodyMarkdown += '\n\nThe price list is attached.'
  const file = { filename: 'Reseller prices.pdf', sizeBytes: 48_213 }
  draft.attachments.push({ id: newId(), source: 'agent_selected', ...file })
  // A fresh draft goes from 1 to 2 here, and the activity below then reports "2".
  draft.revision += 1
  await writtenBy(agent, draft, 'attachFilesToEmailDraft', file.filename)
  await agent.say('The price list is attached now, and the letter says so.')
}
