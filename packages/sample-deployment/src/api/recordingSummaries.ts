/*
 * Takes the transcript of a meeting, plays an agent that works on it in two timed steps, and lets
 * its owner read or delete the result. A request starts a conversation and stores an attempt under
 * the idempotency key; timers then change that same object, so reading it shows how far it has
 * come. The outcome also goes into the conversation as a message. No model is called: the summary
 * is picked from the transcript by plain rules.
 */
import { z } from 'zod'
import { SECOND } from '../clock.ts'
import { conflict, invalid, notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { newId } from '../ids.ts'
import { sha256 } from '../sha256.ts'
import type { World } from '../world.ts'

const ATTEMPT = '/recording-summaries/attempts/:attemptId'
/** The agent reads for so long before it begins, and writes for as long again. */
const STEP = 3 * SECOND
/** Fewer words are somebody who tried the microphone. */
const MEANINGFUL_WORDS = 12

/**
 * The optional fields are empty until the second step ends: message is set on failure, the others
 * by summarise. The user_id serves the ownership check and is removed before an answer.
 */
interface Attempt {
  user_id: string
  status: 'queued' | 'running' | 'complete' | 'failed'
  conversation_id: string
  turn_id: string
  message?: string
  result?: 'summary' | 'not_meaningful'
  summary?: string
  action_points?: string
  title?: string
}

/**
 * Lines are cleaned before they are joined, since the pattern looks at the start of a line:
 * "[00:12] Speaker: We agreed." becomes "We agreed." Joining with spaces lets a sentence run over
 * several lines, and the split keeps its closing mark.
 */
const sentencesOf = (transcript: string) =>
  transcript
    .split('\n')
    // Clocks and speakers stand in front of what was said.
    .map((line) => line.replace(/^[#>*\s]*(\[?[\d:]+\]?\s*)?(\*{0,2}[\w ]{1,20}:\*{0,2}\s*)?/, ''))
    .join(' ')
    .split(/(?<=[.!?])\s+/)
    .map((sentence) => sentence.trim())
    .filter(Boolean)

/** What a meeting came to: its first sentences, and whatever somebody promised. */
function summarise(transcript: string, title: string): Partial<Attempt> {
  // This counts runs of letters or digits in the raw transcript, so "[00:12]" adds two. Eleven are
  // too few, twelve are enough, and a text without any counts as zero.
  if ((transcript.match(/[\p{L}\p{N}]+/gu) ?? []).length < MEANINGFUL_WORDS) {
    return { result: 'not_meaningful' }
  }
  const sentences = sentencesOf(transcript)
  const promises = sentences.filter((each) => /\b(will|must|have to|let's|needs? to)\b/i.test(each))
  const points = sentences.slice(0, 3).map((sentence) => `- ${sentence}`)
  // A title that starts with "Recording " gives way to the first sentence, cut to 60 characters;
  // other titles stay.
  return {
    result: 'summary',
    title: title.startsWith('Recording ') ? (sentences[0] ?? title).slice(0, 60) : title,
    summary: `## In short\n\n${points.join('\n')}\n`,
    action_points: promises.map((promise) => `- [ ] ${promise}`).join('\n'),
  }
}

/** Summaries of recorded meetings. Whoever asks twice with one key gets one summary. */
export function recordingSummaryRoutes(
  { onlyWhile }: Routes,
  { clock, data: { chats }, idempotent, settings }: World,
) {
  // The setting is passed as a function, so it can be read again later instead of being fixed at
  // registration.
  const { signedIn } = onlyWhile(() => settings.recordingSummaries)
  // A deleted attempt leaves a marker under its key, so that the key stays refused instead of
  // looking new.
  const attempts = new Map<string, Attempt | 'deleted'>()

  const shown = ({ user_id: _owner, ...attempt }: Attempt) => attempt
  const request = z.strictObject({
    idempotency_key: z.string().min(1),
    title: z.string(),
    started_at: z.iso.datetime({ offset: true }),
    ended_at: z.iso.datetime({ offset: true }).optional(),
    transcript_sha256: z.string(),
    transcript: z.string(),
  })
  signedIn.post('/recording-summaries', { body: request }, ({ body, user }) => {
    const { idempotency_key: id, title, transcript } = body
    if (sha256(transcript) !== body.transcript_sha256) {
      throw invalid('transcript_sha256', 'This is the digest of another transcript')
    }
    // This has to come before idempotent.once, which would answer a repeated request with its
    // first result.
    if (attempts.get(id) === 'deleted') throw conflict('This summary was deleted')
    return idempotent.once(`${user.id} summary`, id, body, () => {
      const conversation = chats.start({ title }, user)
      const place = { conversation_id: conversation.id, turn_id: newId() }
      const attempt: Attempt = { user_id: user.id, status: 'queued', ...place }
      attempts.set(id, attempt)
      clock.after(STEP, () => {
        attempt.status = 'running'
        clock.after(STEP, () => {
          // A transcript with the words "summary fails" in it takes the failing path, so that
          // clients can see one.
          const fails = /\bsummary fails\b/i.test(transcript)
          const failure = { status: 'failed', message: 'The model is not available.' }
          const outcome = fails ? failure : { status: 'complete', ...summarise(transcript, title) }
          Object.assign(attempt, outcome)
          // The outcome must be assigned first, because the text is read from it: the summary,
          // else the failure message, else the sentence for a recording without meaning.
          const content = attempt.summary ?? attempt.message ?? 'Nothing was said that matters.'
          chats.say(conversation, { role: 'assistant', content })
        })
      })
      return shown(attempt)
    })
  })

  // A missing, a deleted and somebody else's attempt give the same answer, so nobody learns which
  // keys others use.
  function find(id: string, userId: string): Attempt {
    const attempt = attempts.get(id)
    if (!attempt || attempt === 'deleted' || attempt.user_id !== userId) {
      throw notFound('No such summary')
    }
    return attempt
  }
  signedIn.get(ATTEMPT, {}, ({ param, user }) => shown(find(param('attemptId'), user.id)))
  signedIn.delete(ATTEMPT, {}, ({ param, user }) => {
    // Looking the attempt up first checks the owner and yields the conversation id, which the
    // marker set next no longer holds.
    const { conversation_id } = find(param('attemptId'), user.id)
    attempts.set(param('attemptId'), 'deleted')
    chats.conversations = chats.conversations.filter(({ id }) => id !== conversation_id)
  })
}
