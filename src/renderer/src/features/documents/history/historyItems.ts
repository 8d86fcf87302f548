import { dayAndTime } from '@renderer/kit/lib/dateAndTime'
import type { HistoryEvent } from '@renderer/services/loomwell/history/versionRecords'

const ACTION_LABELS: Record<string, string> = {
  create: 'Created',
  edit: 'Edited',
  replace: 'Updated',
  restore: 'Restored',
  move: 'Moved',
  delete: 'Deleted',
  mkdir: 'Folder created',
  copy: 'Copied',
  classification_changed: 'Classification changed',
  classification_reverted: 'Classification reverted',
  bulk_classification: 'Folder classification',
}

export const labelAction = (action: string): string => ACTION_LABELS[action] ?? action

export const isClassificationEvent = ({ action }: HistoryEvent): boolean =>
  ['classification_changed', 'classification_reverted', 'bulk_classification'].includes(action)

/** A row of the history. */
export interface HistoryItem {
  event: HistoryEvent
  /** What the event took back; it has no row of its own. */
  pairedEvent?: HistoryEvent
}

/** Newest first. A change of classification and what took it back are one row. */
export function collapsedHistoryItems(events: readonly HistoryEvent[]): HistoryItem[] {
  const byOrdinal = new Map(events.map((event) => [event.ordinal, event]))
  const paired = new Set<HistoryEvent>()
  const items: HistoryItem[] = []
  for (const event of events.toReversed()) {
    if (paired.has(event)) continue
    const reverted =
      event.action === 'classification_reverted' && byOrdinal.get(event.revertsOrdinal ?? -1)
    if (reverted) paired.add(reverted)
    items.push(reverted ? { event, pairedEvent: reverted } : { event })
  }
  return items
}

export const itemLabel = ({ event, pairedEvent }: HistoryItem): string =>
  pairedEvent ? 'Classification change undone' : labelAction(event.action)

export const actorName = ({ actor }: HistoryEvent): string => actor?.label || actor?.id || 'Unknown'

export const pathTrail = ({ fromPath, toPath }: HistoryEvent): string =>
  [fromPath, toPath].filter(Boolean).join(' → ')

export function formatEventDate(time: string): string {
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? time : dayAndTime.format(date)
}

/** The numbers of the versions that are kept, oldest first. */
export const savedVersions = (events: readonly HistoryEvent[]): number[] =>
  [...new Set(events.flatMap(({ snapshotSeq }) => snapshotSeq ?? []))].toSorted((a, b) => a - b)
