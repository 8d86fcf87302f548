import { useEffect, useEffectEvent, useState } from 'react'
import { textOf } from '@shared/json/records'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { ListAndDetail } from '@renderer/kit/pages/ListAndDetail'
import { useLocation } from '@renderer/kit/router/Router'
import type { Schedule } from '@renderer/services/loomwell/schedules/scheduleClient'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { useCurrentUser } from '@renderer/services/session/currentUser'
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
  return connection && <Schedules connection={connection} />
}

/** A form keeps the schedule with which it was opened, whatever is chosen meanwhile; null for a new one. */
type View = 'detail' | { edited: Schedule | null }

function Schedules({ connection }: { connection: Connection }) {
  const user = useCurrentUser()
  const { client, list, chosen, selectedId, ...schedules } = useSchedules(connection)
  const { save, isSaving, error, setError } = useDeploymentSaving('Schedule')
  const [visible, setVisible] = useState(DEFAULT_VISIBLE_STATUSES)
  const [view, setView] = useState<View>('detail')
  const [toDelete, setToDelete] = useState<Schedule | null>(null)

  function select(id: string | null) {
    schedules.select(id)
    setView('detail')
    setError('')
  }
  useRequestedSchedule(select)
  const create = () => setView({ edited: null })

  /** Cancels a schedule, or brings it back. */
  async function setCancelled({ id }: Schedule, isCancelled: boolean) {
    setToDelete(null)
    const write = isCancelled ? client.deleteSchedule : client.revertSchedule
    const hasArrived = async (signal: AbortSignal) =>
      ((await client.getSchedule(id, signal)).status === 'cancelled') === isCancelled
    if (await save((signal) => write(id, signal), { hasArrived })) await schedules.refresh()
  }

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
        onReturn={(selectedId !== null || view !== 'detail') && (() => select(null))}
        detailLabel={view === 'detail' ? 'Schedule detail' : 'Schedule form'}
        detail={
          view !== 'detail' ? (
            <ScheduleFormPanel
              key={view.edited?.id ?? 'new'}
              connection={connection}
              schedule={view.edited}
              defaultTimezone={user?.timezone || user?.effective_timezone || 'UTC'}
              onSaved={(schedule, isShown) => {
                if (!isShown) return void schedules.refresh()
                schedules.show(schedule)
                setView('detail')
              }}
              onClose={() => setView('detail')}
            />
          ) : held ? (
            <ScheduleDetailPanel
              schedule={held}
              isBusy={isSaving}
              error={detailError}
              onEdit={() => setView({ edited: held })}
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

/** A chat leads here with the schedule of which it tells. */
function useRequestedSchedule(select: (id: string) => void) {
  const { key, state } = useLocation()
  const follow = useEffectEvent(() => {
    const id = textOf(state?.scheduleId)
    if (id) select(id)
  })
  useEffect(() => follow(), [key])
}
