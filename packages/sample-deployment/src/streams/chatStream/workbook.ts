import { isoTime, type DeploymentClock } from '../../clock.ts'
import type { Citation, WorkItem } from '../../data/chats.ts'
import { newId } from '../../ids.ts'
import type { Turn } from './turns.ts'

/** What is kept of a turn: its steps for the work history, and what the stored answer holds. */
export interface Workbook {
  readonly citations: Citation[]
  readonly activities: Record<string, unknown>[]
  /** Writes on at the answer. */
  write(text: string): void
  /** What was written so far was only a preamble to what comes now. */
  endPreamble(): void
  /** Throws away what was written. */
  erase(): void
  note(item: Pick<WorkItem, 'kind'> & Partial<WorkItem>): void
  /** Ends the turn's answer. */
  answer(): string
}

export function createWorkbook(
  { conversation, presentation }: Turn,
  clock: DeploymentClock,
): Workbook {
  let written = ''
  const workbook: Workbook = {
    citations: [],
    activities: [],
    write: (text) => void (written += text),
    erase: () => void (written = ''),
    endPreamble() {
      const text = written.trim()
      if (text) workbook.note({ kind: 'assistant_text', display_state: 'preamble', text })
      written = ''
    },
    note(item) {
      presentation.latest_work_sequence += 1
      conversation.work.push({
        work_item_id: newId(),
        presentation_id: presentation.presentation_id,
        conversation_id: conversation.id,
        generation_id: presentation.generation_id,
        work_sequence: presentation.latest_work_sequence,
        attempt: 1,
        round: 1,
        display_state: null,
        created_at: isoTime(clock.now()),
        ...item,
      })
    },
    answer() {
      const text = written.trim()
      if (text) workbook.note({ kind: 'assistant_text', display_state: 'final', text })
      return text
    },
  }
  return workbook
}
