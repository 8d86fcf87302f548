import { newId } from '../../ids.ts'

/** A frame about a turn, as it crosses the socket. */
export interface ChatEventFrame {
  type: 'chat.event'
  event_type: string
  delivery: 'live' | 'replay'
  event_id: string
  conversation_id: string
  turn_id: string
  conversation_seq: number
  turn_seq: number
  payload: Record<string, unknown>
}

/** Everything that the turns of one conversation tell: numbered events, and texts while they are written. */
export interface ChatLog {
  readonly head: number
  /** Adds an event, which counts and can be sent again. */
  record(turnId: string, type: string, payload?: Record<string, unknown>): void
  /** Writes on at the answer, whose text only the stored message keeps. */
  write(turnId: string, delta: string): void
  /** Writes on at a piece of reasoning. */
  reason(turnId: string, phase: string, delta: string): void
  /** Ends a piece of reasoning, which then counts as a whole. */
  reasoned(turnId: string, phase: string): void
  /** Throws away what the turn has written, to begin anew. */
  reset(turnId: string, payload: Record<string, unknown>): void
  /** Tells something that is not part of the numbering. */
  mention(turnId: string, type: string, payload: Record<string, unknown>): void
  /** Ends a turn. */
  end(turnId: string, type: 'done' | 'cancelled', payload: Record<string, unknown>): void
  /** Sends again what came after a number, then everything as it happens. */
  follow(after: number, deliver: (frame: ChatEventFrame) => void): () => void
}

const TRANSIENT = -1
const byteLength = (text: string) => Buffer.byteLength(text, 'utf8')

/** What is written right now and has no number. */
interface Draft {
  turnId: string
  previewId: string
  answer: string
  phases: Map<string, string>
}

export function createChatLog(conversation_id: string): ChatLog {
  const events: ChatEventFrame[] = []
  const turnHeads = new Map<string, number>()
  const followers = new Set<(frame: ChatEventFrame) => void>()
  let draft: Draft | null = null

  const tell = (frame: ChatEventFrame) => followers.forEach((deliver) => deliver(frame))

  function draftOf(turnId: string): Draft {
    if (draft?.turnId !== turnId) {
      draft = { turnId, previewId: newId(), answer: '', phases: new Map() }
    }
    return draft
  }

  const transient = (
    turn_id: string,
    event_type: string,
    payload: Record<string, unknown>,
  ): ChatEventFrame => ({
    type: 'chat.event',
    event_type,
    delivery: 'live',
    event_id: newId(),
    conversation_id,
    turn_id,
    conversation_seq: TRANSIENT,
    turn_seq: TRANSIENT,
    payload,
  })
  const preview = ({ turnId, previewId }: Draft, delta: string, preview_offset: number) =>
    transient(turnId, 'answer_delta', {
      delta,
      preview_id: previewId,
      preview_offset,
      preview_after_seq: events.length,
    })
  const phasePiece = (turnId: string, phase: string, delta: string, reasoning_offset: number) =>
    transient(turnId, 'thinking_delta', {
      delta,
      reasoning_phase: phase,
      reasoning_offset,
      preview_after_seq: events.length,
    })

  const log: ChatLog = {
    get head() {
      return events.length
    },
    record(turn_id, event_type, payload = {}) {
      const turn_seq = (turnHeads.get(turn_id) ?? 0) + 1
      turnHeads.set(turn_id, turn_seq)
      const conversation_seq = events.length + 1
      const frame = { ...transient(turn_id, event_type, payload), conversation_seq, turn_seq }
      events.push(frame)
      tell(frame)
    },
    write(turnId, delta) {
      const written = draftOf(turnId)
      const frame = preview(written, delta, byteLength(written.answer))
      written.answer += delta
      tell(frame)
    },
    reason(turnId, phase, delta) {
      const { phases } = draftOf(turnId)
      const held = phases.get(phase) ?? ''
      phases.set(phase, held + delta)
      tell(phasePiece(turnId, phase, delta, byteLength(held)))
    },
    reasoned(turnId, phase) {
      const { phases } = draftOf(turnId)
      const delta = phases.get(phase) ?? ''
      phases.delete(phase)
      log.record(turnId, 'thinking_delta', { delta, reasoning_phase: phase, reasoning_offset: 0 })
    },
    reset(turnId, payload) {
      draft = null
      log.record(turnId, 'attempt_reset', payload)
    },
    mention: (turnId, type, payload) => tell(transient(turnId, type, payload)),
    end(turnId, type, payload) {
      draft = null
      log.record(turnId, type, payload)
    },
    follow(after, deliver) {
      for (const event of events.slice(after)) deliver({ ...event, delivery: 'replay' })
      if (draft) {
        const { turnId, answer, phases } = draft
        if (answer) deliver(preview(draft, answer, 0))
        for (const [phase, text] of phases) deliver(phasePiece(turnId, phase, text, 0))
      }
      followers.add(deliver)
      return () => void followers.delete(deliver)
    },
  }
  return log
}
