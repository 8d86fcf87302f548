/*
 * Puts the list of schedules beside a detail pane, which holds a form, the chosen schedule, a
 * loading note or an empty text. The selection lives in the location's state; `useSchedules` reads
 * by it, and what it returns fills both sides. The location's key names a visit, and an open form
 * or an error counts for the visit in which it arose. Deleting and reverting go through one
 * `useDeploymentSaving` here, while the form panel saves by itself and hands its result back
 * through `onSaved`.
 */
import { useEffect, useState } from 'react'
import { textOf } from '@shared/json/records'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { ListAndDetail } from '@renderer/kit/pages/ListAndDetail'
import { useLocation, useNavigate } from '@renderer/kit/router/Router'
import type { Schedule } from '@renderer/services/loomwell/schedules/scheduleClient'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { useCurrentUser } from '@renderer/services/session/currentUser'
import { sessionScopeKey } from '@renderer/services/session/scopeKeys'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import { ScheduleFormPanel } from './form/ScheduleFormPanel'
import { ScheduleList } from './list/ScheduleList'
import { DEFAULT_VISIBLE_STATUSES } from './list/scheduleStatuses'
import { ScheduleTools } from './list/ScheduleTools'
import { ScheduleDetailPanel } from './ScheduleDetailPanel'
import { useSchedules } from './useSchedules'

/** Work that agents take up by themselves, once or again and again. */
export function SchedulesPage() {
  const connection = useConnection()
  // Nothing is mounted before there is a connection, so the hooks in `Schedules` need not handle
  // null.
  return connection && <Schedules connection={connection} />
}

/** Stays open until people go on to another schedule, or back. */
interface OpenForm {
  visit: string
  /** The schedule with which it was opened, whatever is read meanwhile; null for a new one. */
  edited: Schedule | null
}

function Schedules({ connection }: { connection: Connection }) {
  const user = useCurrentUser()
  const { visit, selectedId, select } = useSelection(connection)
  const { client, list, chosen, ...schedules } = useSchedules(connection, selectedId)
  const { save, isSaving, error, setError } = useDeploymentSaving('Schedule')
  const [visible, setVisible] = useState(DEFAULT_VISIBLE_STATUSES)
  const [openForm, setOpenForm] = useState<OpenForm | null>(null)
  // Moving on doesn't clear `openForm`: it merely stops matching the visit. The code that
  // navigates therefore need not know about forms.
  const form = openForm?.visit === visit ? openForm : null
  const [toDelete, setToDelete] = useState<Schedule | null>(null)

  // An error from saving one schedule would otherwise stand beside the next one that is chosen.
  useEffect(() => setError(''), [visit, setError])
  const create = () => setOpenForm({ visit, edited: null })

  /** Cancels a schedule, or brings it back. */
  async function setCancelled({ id }: Schedule, isCancelled: boolean) {
    // Closes the dialog before the request starts, so it can't be confirmed twice. For a revert it
    // is null already.
    setToDelete(null)
    const write = isCancelled ? client.deleteSchedule : client.revertSchedule
    // Reads the schedule afresh to learn whether the write took effect. After a delete the status
    // must be 'cancelled'; after a revert any other status will do, since 'cancelled' ===
    // 'cancelled' gives true, which is not the wanted false.
    const hasArrived = async (signal: AbortSignal) =>
      ((await client.getSchedule(id, signal)).status === 'cancelled') === isCancelled
    if (await save((signal) => write(id, signal), { hasArrived })) await schedules.refresh()
  }

  // An error from saving goes before one from reading. With a schedule at hand the text is shown
  // in its panel, and without one it becomes the empty text, which is why the loading note gives
  // way to it.
  const held = chosen.data
  const detailError = error || (chosen.error ? formatLoomwellError(chosen.error) : '')
  return (
    <>
      <ListAndDetail
        title="Schedules"
        tools={<ScheduleTools {...{ visible }} onVisible={setVisible} onCreate={create} />}
        listStart={
          list.error && (
            <ReadFailure
              text={formatLoomwellError(list.error)}
              onRetry={() => void schedules.refresh()}
            />
          )
        }
        onReturn={(selectedId !== null || form !== null) && (() => select(null))}
        detailLabel={form ? 'Schedule form' : 'Schedule detail'}
        detail={
          form ? (
            <ScheduleFormPanel
              key={form.edited?.id ?? 'new'}
              connection={connection}
              schedule={form.edited}
              defaultTimezone={user?.timezone || user?.effective_timezone || 'UTC'}
              onSaved={(schedule, isShown) => {
                // The form was gone when its save ended, so selecting the schedule now would pull
                // people away from where they went. Refreshing the list is enough.
                if (!isShown) return void schedules.refresh()
                // The form isn't closed by hand: it goes because `select` navigates and the visit
                // changes. `show` then hands over the schedule that the save returned.
                select(schedule.id)
                schedules.show(schedule)
              }}
              onClose={() => setOpenForm(null)}
            />
          ) : held ? (
            <ScheduleDetailPanel
              schedule={held}
              isBusy={isSaving}
              error={detailError}
              onEdit={() => setOpenForm({ visit, edited: held })}
              onDelete={() => setToDelete(held)}
              onRevert={() => void setCancelled(held, false)}
            />
          ) : (
            selectedId !== null &&
            !detailError && <p className="schedule-list-note is-loading">Loading schedule…</p>
          )
        }
        empty={
          detailError
            ? { title: 'Unable to open schedule', text: detailError }
            : {
                title: 'Select a schedule',
                text: 'Choose a schedule on the left, or create a new one.',
              }
        }
      >
        {(list.data || !list.error) && (
          <ScheduleList
            schedules={list.data}
            visible={visible}
            selectedId={selectedId}
            onVisible={setVisible}
            onSelect={select}
            onCreate={create}
          />
        )}
      </ListAndDetail>
      {toDelete && (
        <ConfirmDialog
          title={`Delete "${toDelete.title}"?`}
          confirmLabel="Delete"
          onConfirm={() => void setCancelled(toDelete, true)}
          onClose={() => setToDelete(null)}
        >
          You can revert this from the schedule until it's purged.
        </ConfirmDialog>
      )}
    </>
  )
}

/** What is chosen belongs to the visit: "Back" leads to what was there before, and a page loaded anew shows it again. */
function useSelection({ session }: Connection) {
  const navigate = useNavigate()
  const { key, state } = useLocation()
  // Ties a selection to the session in which it was made. A location entry that bears another
  // session's key is read as nothing selected.
  const own = sessionScopeKey(session)
  // A chat leads here with the schedule of which it tells, and that alone.
  const { scheduleId, scopeKey = own } = state ?? {}
  // With a foreign key the comparison gives false, and an id that is missing or empty is falsy
  // too; `|| null` turns each of these into the one value that callers test for.
  const selectedId = (scopeKey === own && textOf(scheduleId)) || null
  return {
    visit: key,
    selectedId,
    // Choosing the same again replaces the history entry instead of adding one: from 's1' to 's1'
    // replaces, from 's1' to 's2' adds, so "Back" leads to 's1'. Leaving a new form with nothing
    // selected compares null with null and replaces as well.
    select: (id: string | null) =>
      navigate('/schedules', {
        replace: id === selectedId,
        state: { scheduleId: id, scopeKey: own },
      }),
  }
}
