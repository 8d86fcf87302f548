import { anything, listOf, type Check } from '@shared/json/checks'
import { isRecord } from '@shared/json/records'

/** The deployment answered something else than its contract says. */
export class InvalidAnswerError extends Error {
  override readonly name = 'InvalidAnswerError'
}

/** The answer unchanged, once it holds what its readers rely on. */
export function admit<T>(
  answer: unknown,
  check: Check<T>,
  refusal = 'The deployment sent an unexpected answer.',
): T {
  if (!check(answer)) throw new InvalidAnswerError(refusal)
  return answer
}

/** The rows of a list that can be read. An odd one is left out, so that it never empties the list. */
export const admitRows = <Row>(answer: unknown, isRow: Check<Row>): Row[] =>
  admit(answer, listOf(anything)).filter(isRow)

/** The same for lists inside a record, which stays unchecked itself. */
export function withReadableRows(record: unknown, lists: Record<string, Check<unknown>>): unknown {
  if (!isRecord(record)) return record
  const readable = Object.entries(lists).flatMap(([name, isRow]) => {
    const rows = record[name]
    return Array.isArray(rows) ? [[name, rows.filter(isRow)]] : []
  })
  return { ...record, ...Object.fromEntries(readable) }
}
