/*
 * Shows the inbox as a list with a preview beside it, once the connection and the workflow
 * protocol are known; until then it shows an awaited list with a way to ask again. The preview is
 * set by a click in the list or by a review that arrives in the location's state. From it follows
 * which entry counts as open, and a review from a notice marks its entry as read when the list has
 * it. Another user or deployment gets a new list and preview.
 */
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { useDocumentReader } from '@renderer/features/documents'
import type { WikiLinkClick } from '@renderer/features/markdown'
import { useResizablePanel } from '@renderer/kit/controls/useResizablePanel'
import { nextFrame } from '@renderer/kit/lib/nextFrame'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { ListPane } from '@renderer/kit/pages/ListPane'
import { useLocation, useNavigate } from '@renderer/kit/router/Router'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import {
  useCapabilitiesFailure,
  useCapabilitiesRetry,
  useWorkflowProtocol,
} from '@renderer/services/session/workflowCapabilities'
import './InboxPage.css'
import { createInboxList } from './list/createInboxList'
import type { InboxNotification } from './notification'
import type { OpenNotification } from './list/NotificationCard'
import { AwaitedList, NotificationList } from './list/NotificationList'
import { InboxPreview, type Previewed, previewOf } from './preview/InboxPreview'
import { PreviewResizeContext, previewWidth, reviewWidth } from './preview/previewWidth'
import { useInboxUnread } from './unread/useInboxUnread'
import { workflowReviewAlertTarget } from './unread/workflowReviewTarget'

export function InboxPage() {
  const connection = useConnection()
  const protocol = useWorkflowProtocol()
  const delay = useCapabilitiesFailure()
  const askAgain = useCapabilitiesRetry()
  // The returns come after all hooks, since React needs the same hooks in the same order on every
  // render.
  if (!connection) return null
  if (!protocol) {
    return (
      <div className="inbox" role="region" aria-label="Inbox">
        <section className="inbox-list">
          <AwaitedList delay={delay} onRetry={askAgain} />
        </section>
      </div>
    )
  }
  // Nobody sees what another person, or another deployment, has left there.
  const { apiBase, userId } = connection.session
  return <NotificationInbox key={`${apiBase} ${userId}`} {...{ connection, protocol }} />
}

/** The review that a notice of the system has led to. */
function useAlertedReview({ session }: Connection): Previewed | null {
  // While key and session stay the same, so does the returned object, and NotificationInbox relies
  // on that to notice a new notice. A new key gives a new object even for the same run, so its
  // review opens again after being closed.
  const { key, state } = useLocation()
  return useMemo(() => {
    const deployment = new URL(session.apiBase).origin
    const target = workflowReviewAlertTarget(state?.workflowReview, session.userId, deployment)
    return target && { kind: 'review', notificationId: null, target }
    // oxlint-disable-next-line react/exhaustive-deps -- Whoever comes back from settings finds a copy of the same state.
  }, [key, session])
}

interface NotificationInboxProps {
  connection: Connection
  protocol: 2 | 3
}

function NotificationInbox({ connection, protocol }: NotificationInboxProps) {
  const navigate = useNavigate()
  const reader = useDocumentReader()
  const inbox = useMemo(() => createInboxList(connection, protocol), [connection, protocol])
  useStarted(inbox)
  useUnreadReport(inbox)

  const alerted = useAlertedReview(connection)
  const [previewed, setPreviewed] = useState(alerted)
  const [lastAlerted, setLastAlerted] = useState(alerted)
  // Adjusts the state during rendering; storing lastAlerted first keeps this from repeating. A new
  // review replaces whatever is previewed. When the review goes away, only a preview of kind
  // "review" closes: a document opened from the list stays.
  if (alerted !== lastAlerted) {
    setLastAlerted(alerted)
    if (alerted || previewed?.kind === 'review') setPreviewed(alerted)
  }

  const openId = useOpenEntry(inbox, previewed)

  const page = useRef<HTMLDivElement>(null)
  // Reviews have a width of their own, but either width reaches the styles through the one
  // variable of previewWidth.
  const resize = useResizablePanel(previewed?.kind === 'review' ? reviewWidth : previewWidth, page)
  /** Whoever opened it from the list goes on there. */
  function close() {
    // There may be no such entry, for instance when a notice led to a run that the list does not
    // hold. Closing then moves no focus.
    const entry = page.current?.querySelector<HTMLElement>(
      `[data-notification="${CSS.escape(openId ?? '')}"] [data-list-entry]`,
    )
    setPreviewed(null)
    // The list may have lain under the preview until now.
    nextFrame(() => entry?.focus({ preventScroll: true }))
  }

  const openRun = (runId: string) => navigate(`/workflows?run_id=${encodeURIComponent(runId)}`)
  const openLink: WikiLinkClick = (target, event) => void reader.openWikiTarget(target, { event })

  const open: OpenNotification = (notification, event) => {
    const { id, run, documentPath, conversationId, readAt } = notification
    // Both returns stand before markOpened, so a click that opens nothing leaves the entry unread.
    // Runs with isTrigger open only under protocol 3.
    if (run?.isTrigger && protocol !== 3) return
    if (!run && !documentPath && !conversationId) return
    if (readAt === null) void inbox.markOpened(id)
    setPreviewed(previewOf(notification))
    // The preview is set in any case. A run with neither review nor result also leads to its own
    // page, and a document without a run also opens in the reader; a conversation alone stays in
    // the preview.
    if (run && !run.review && !run.hasResult) openRun(run.id)
    else if (!run && documentPath) void reader.openWikiTarget(documentPath, { event })
  }

  return (
    <div
      ref={page}
      className="inbox"
      role="region"
      aria-label="Inbox"
      style={{ [previewWidth.cssVariable]: `${resize.width}px` }}
    >
      <ListPane className="inbox-list" name="Inbox">
        <NotificationList inbox={inbox} openId={openId} onOpen={open} onWikiLinkClick={openLink} />
      </ListPane>
      {previewed && (
        <PreviewResizeContext value={resize}>
          <InboxPreview
            previewed={previewed}
            connection={connection}
            protocol={protocol}
            onClose={close}
            onOpenRun={openRun}
            onWikiLinkClick={openLink}
          />
        </PreviewResizeContext>
      )}
    </div>
  )
}

/** The entry of what is seen beside the list. One that a notice of the system has led to is read by that. */
function useOpenEntry(
  { store, markOpened }: ReturnType<typeof createInboxList>,
  previewed: Previewed | null,
): string | null {
  // Without a review runId is null, and isEntry then matches nothing, not even entries that have
  // no run.
  const runId = previewed?.kind === 'review' ? previewed.target.runId : null
  const isEntry = ({ run }: InboxNotification) => runId !== null && run?.id === runId
  const unreadId = useStore(store, ({ unread }) => unread.find(isEntry)?.id)
  const readId = useStore(store, ({ read }) => read.find(isEntry)?.id)
  // Without a preview this compares undefined with null and is false, so nothing gets marked.
  const isFromNotice = previewed?.notificationId === null
  // The notice can be there before the list is. The effect runs again when unreadId appears, and
  // marks the entry then.
  useEffect(() => {
    if (isFromNotice && unreadId) void markOpened(unreadId)
  }, [isFromNotice, unreadId, markOpened])
  // A preview from the list knows its entry. One from a notice finds it by run, among the unread
  // first and then among the read, so it is still found after moving from one to the other.
  return previewed?.notificationId ?? unreadId ?? readId ?? null
}

/** The badge hears only what is certain: a list that could not be read says nothing about it. */
function useUnreadReport({ store }: ReturnType<typeof createInboxList>) {
  const unread = useStore(store, (state) => state.unread)
  const isKnown = useStore(store, (state) => state.loading.unread === 'done')
  const { onInboxUnreadChange } = useInboxUnread()
  // Reads the latest callback without making it a dependency, so a new function alone causes no
  // report.
  const report = useEffectEvent(onInboxUnreadChange)
  useEffect(() => {
    if (isKnown) report(unread.length > 0)
  }, [isKnown, unread])
}
