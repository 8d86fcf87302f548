import { filledText, having, nullable, text } from '@shared/json/checks'
import { spokenText } from '@shared/text/spokenText'
import type { Clock } from '@shared/time/clock'
import type { ToastAction, ToastStore } from '@renderer/kit/toasts/toastStore'
import type { NotificationFrame } from '@renderer/services/loomwell/workspaceEvents'

/** What fired longer ago is told again after a lost connection, and is no news. */
const FRESHNESS_WINDOW_MS = 120_000
const MAX_SEEN_KEYS = 200
/** A run that says nothing for so long is still at work, or gone. */
const PENDING_HANG_MS = 600_000
const COMPLETION_TOAST_MS = 6000
const HANG_FALLBACK_TOAST_MS = 4000

const isFired = having(
  { schedule_id: text, scheduled_for: text },
  { title: nullable(text), conversation_id: nullable(text) },
)
const isCompletion = having({
  notification: having({ origin: text, conversation_id: filledText, body: text }),
})

interface StartedRun {
  title: string
  conversationId: string | null
  toastId: string
  stopWaiting(): void
}

interface TrackingPorts {
  clock: Clock
  toast: ToastStore
  openConversation(id: string): void
}

/** Says when a schedule starts its work, and how that went. */
export function createScheduleFireTracking({ clock, toast, openConversation }: TrackingPorts) {
  const seen = new Set<string>()
  let started: readonly StartedRun[] = []
  /** All that were shown; most of them have left by themselves. */
  const toastIds = new Set<string>()

  const view = (conversationId: string): ToastAction => ({
    label: 'View',
    onClick: () => openConversation(conversationId),
  })

  /** The same firing may come twice, by way of a new connection. */
  function isNews(scheduleId: string, scheduledFor: string): boolean {
    const key = `${scheduleId}:${scheduledFor}`
    const isFresh = clock.now() - Date.parse(scheduledFor) < FRESHNESS_WINDOW_MS
    if (!isFresh || seen.has(key)) return false
    seen.add(key)
    const [oldest] = seen
    if (seen.size > MAX_SEEN_KEYS && oldest !== undefined) seen.delete(oldest)
    return true
  }

  function end(run: StartedRun) {
    run.stopWaiting()
    started = started.filter((each) => each !== run)
  }

  function onFired(payload: unknown) {
    if (!isFired(payload) || !isNews(payload.schedule_id, payload.scheduled_for)) return
    const title = payload.title?.trim() || 'Schedule'
    const conversationId = payload.conversation_id || null
    const toastId = toast.loading(`${title} started`, {
      ...(conversationId && { action: view(conversationId) }),
    })
    toastIds.add(toastId)
    const stopWaiting = clock.after(PENDING_HANG_MS, () => {
      end(run)
      toast.update(toastId, { variant: 'info', duration: HANG_FALLBACK_TOAST_MS })
    })
    const run: StartedRun = { title, conversationId, toastId, stopWaiting }
    started = [...started, run]
  }

  function onNotification(payload: unknown) {
    if (!isCompletion(payload) || payload.notification.origin !== 'schedule') return
    const { conversation_id, body } = payload.notification
    const here = started.filter(({ conversationId }) => conversationId === conversation_id)
    const failed = here.find(({ title }) => body === `${title} failed`)
    const run = failed ?? here.at(-1)
    if (!run) return
    end(run)
    toast.update(run.toastId, {
      variant: failed ? 'error' : 'success',
      message: spokenText(body) || `${run.title} finished`,
      duration: COMPLETION_TOAST_MS,
      action: view(conversation_id),
    })
  }

  return {
    handleFrame({ type, payload }: NotificationFrame) {
      if (type === 'schedule.fired') onFired(payload)
      if (type === 'notification.received') onNotification(payload)
    },
    /** Whoever comes next must not read what the schedules of somebody else have found. */
    dismissAll() {
      started.forEach(end)
      toastIds.forEach(toast.dismiss)
      toastIds.clear()
    },
  }
}
