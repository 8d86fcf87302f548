/*
 * Gathers the calendars and their events into one object for the page. The catalog tells how far
 * back days are synced, from which the caller's `rangeOf` derives the days to load; once these
 * have data, the windows around them are read as well. Both answers are joined, and events of
 * unselected calendars are left out. Choices of calendars live in a store of their own and take
 * precedence over the catalog.
 */
import { useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { createCalendarClient } from '@renderer/services/loomwell/calendar/calendarClient'
import { isNotOffered } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { useResource } from '@renderer/services/reading/useResource'
import {
  type CalendarRange,
  navigableDays,
  type SyncedDays,
  syncedDays,
  syncedWindows,
} from '../dates/calendarRange'
import { dateKey, isInRange } from '../dates/localDates'
import { createSourceChoices } from '../side/createSourceChoices'
import { isOf, joinDays, readDays } from './readDays'

const POLL_MS = 30_000
const AROUND_POLL_MS = 5 * 60_000
/** Read at once of what nobody has to wait for. */
const MANY_PAGES = 10

/**
 * What the deployment knows of a person's calendars. The days on screen are read first and often; those around
 * them follow, so that whoever turns to them sees their events at once.
 */
export function useCalendarReading(
  { clock, transport }: Connection,
  today: Date,
  rangeOf: (synced: SyncedDays) => CalendarRange,
) {
  const client = useMemo(() => createCalendarClient(transport), [transport])
  const catalog = useResource((signal) => client.sources(signal), {
    remembered: 'calendars',
    pollMs: POLL_MS,
  })
  // Until the catalog answers one past day is assumed, so the range may change when it arrives.
  const synced = { today, pastDays: catalog.data?.pastWindowDays ?? 1 }
  const range = rangeOf(synced)

  // Names the loaded days by their start and number; page counts and remembered answers hang on
  // it.
  const name = `${dateKey(range.loaded.start)} ${range.loaded.days}`
  const [more, setMore] = useState({ name, pages: 1 })
  // A raised count holds only for the days it was asked for. Turning to others falls back to one
  // page in the same render, without an effect to reset it.
  const pages = more.name === name ? more.pages : 1
  // The count is part of the revision, and `readDays` begins again at the first page, so a larger
  // count covers the earlier pages too.
  const shown = useResource((signal) => readDays(client, range.loaded, pages, signal), {
    revision: `${name} ${pages}`,
    remembered: `calendar ${name} ${pages}`,
    pollMs: POLL_MS,
  })
  // There is no reader until the days on screen have data, which keeps the larger read from
  // competing with them.
  const around = useResource(
    shown.data &&
      ((signal) =>
        Promise.all(
          syncedWindows(synced).map((window) => readDays(client, window, MANY_PAGES, signal)),
        )),
    {
      revision: `${dateKey(today)} ${synced.pastDays}`,
      remembered: `calendar around ${dateKey(today)} ${synced.pastDays}`,
      pollMs: AROUND_POLL_MS,
    },
  )

  async function refresh() {
    await Promise.all([catalog.refresh(), shown.refresh(), around.refresh()])
  }
  const [choices] = useState(() => createSourceChoices(client, clock))
  const { chosen, hasFailed } = useStore(choices.store)

  // `??` passes over a missing choice only, so a calendar switched off here stays off though the
  // catalog says it is selected.
  const sources = (catalog.data?.sources ?? []).map((source) => ({
    ...source,
    selected: chosen.get(source.id) ?? source.selected,
  }))
  // Collects what to hide, not what to show: events of a calendar that the catalog doesn't list
  // stay visible.
  const hidden = new Set(sources.filter(({ selected }) => !selected).map(({ id }) => id))
  const error = catalog.error ?? shown.error
  /** The deployment is too old to have calendars. */
  const isUnsupported = isNotOffered(error)
  // Compares the bounds of the answer with the range, as the data at hand may belong to other
  // days.
  const isAnswered = isOf(shown.data, range.loaded)
  // While the surrounding days are loading for the first time they count as complete, so that no
  // further pages are offered which that read may bring anyway.
  const isRestKnown = around.data?.every(({ hasMore }) => !hasMore) ?? around.loading
  return {
    synced,
    range,
    /** Null until they are known. */
    sources: catalog.data && sources,
    /** The days that people can turn to. */
    available: isUnsupported
      ? { start: today, days: 0 }
      : navigableDays(synced, catalog.data?.windowDays),
    isUnsupported,
    events: joinDays(shown.data, around.data ?? []).filter(({ sourceId }) => !hidden.has(sourceId)),
    /** The days on screen have been read. */
    isAnswered,
    // Days on screen count as known even before their answer; `isAnswered` tells the two apart.
    isKnown: (day: Date) =>
      isInRange(day, range.loaded) || (around.data !== null && isInRange(day, syncedDays(synced))),
    hasMore: isAnswered && shown.data?.hasMore === true && !isRestKnown,
    isReadingMore: shown.refreshing && pages > 1,
    error,
    hasFailed,
    select: (sourceId: string, selected: boolean) =>
      void choices.select(sourceId, selected, refresh),
    // Goes from 1 page to 11, then to 21.
    readMore: () => setMore({ name, pages: pages + MANY_PAGES }),
    refresh,
    retry() {
      choices.forgetFailure()
      void refresh()
    },
  }
}

export type CalendarReading = ReturnType<typeof useCalendarReading>
