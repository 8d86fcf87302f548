/*
 * Keeps the notifications of all people in one in-memory list and tells the receiver about new
 * ones through the event hub. `askForReview` and `bringResult` build the workflow payload and hand
 * it to `send`, which fills in defaults, stores the record and publishes it. Reads hand out the
 * stored objects themselves, so a change to a returned notification changes what the inbox keeps.
 */
import { isoTime, type DeploymentClock } from '../clock.ts'
import { newId } from '../ids.ts'
import type { EventHub } from '../sockets/eventHub.ts'
import type { Person } from './people.ts'

export interface InboxNotification {
  id: string
  created_at: string
  read_at: string | null
  /** A scheduled one waits for its time, and nobody sees it before. */
  status: 'active' | 'scheduled' | 'retracted'
  priority: 'high' | 'normal'
  origin: string | null
  origin_ref: Record<string, unknown> | null
  sender: { id: string; full_name: string | null }
  body: string
  conversation_id: string | null
  document_path: string | null
}

type NewNotification = Pick<InboxNotification, 'body'> & Partial<InboxNotification>

/** A workflow run at a step where it waits for a person. */
interface WaitingRun {
  title: string
  runId?: string
  nodeId?: string
  waitSeq?: number
  /** Rises whenever the run goes on. */
  generation?: number
}

export interface Inbox {
  /** A person's notifications, the newest first. */
  of(user: Person): InboxNotification[]
  find(id: string): { notification: InboxNotification; userId: string } | undefined
  /** Delivers a notification and tells the receiver's open windows. */
  send(to: Person, from: Person, notification: NewNotification): InboxNotification
  /** A person's own workflow asks them for a review. */
  askForReview(
    owner: Person,
    run: WaitingRun,
    notification?: Partial<InboxNotification>,
  ): InboxNotification
  /** A workflow has come to its end. */
  bringResult(
    owner: Person,
    title: string,
    runId?: string,
    notification?: Partial<InboxNotification>,
  ): InboxNotification
}

export function createInbox(clock: DeploymentClock, events: EventHub): Inbox {
  const received: { notification: InboxNotification; userId: string }[] = []
  const inbox: Inbox = {
    // Returns every status, scheduled ones included. The newest-first order compares `created_at`
    // as text, so all times have to be in the same ISO format.
    of: (user) =>
      received
        .filter(({ userId }) => userId === user.id)
        .map(({ notification }) => notification)
        .sort((one, other) => other.created_at.localeCompare(one.created_at)),
    // Searches across all receivers, which is why the receiver's id comes back with the
    // notification.
    find: (id) => received.find(({ notification }) => notification.id === id),
    send(to, from, given) {
      // `given` is spread last and wins over every default, even `id` and `created_at`. A key that
      // is present but undefined also replaces its default.
      const notification: InboxNotification = {
        id: newId(),
        created_at: isoTime(clock.now()),
        read_at: null,
        status: 'active',
        priority: 'normal',
        origin: null,
        origin_ref: null,
        sender: { id: from.id, full_name: from.full_name },
        conversation_id: null,
        document_path: null,
        ...given,
      }
      received.push({ notification, userId: to.id })
      // Stored above but not announced, so open windows learn nothing of it from this call.
      if (notification.status === 'scheduled') return notification
      events.publish('notifications', 'notification.received', { notification }, { to: [to.id] })
      return notification
    },
    // A title alone is enough: the run then gets a new id, the node "review", wait 1 and
    // generation 1.
    askForReview(
      owner,
      { title, runId = newId(), nodeId = 'review', waitSeq = 1, generation = 1 },
      notification,
    ) {
      const origin_ref = {
        title,
        workflow_run_id: runId,
        review_available: true,
        result_available: false,
        review_node_id: nodeId,
        review_wait_seq: waitSeq,
        state_generation: generation,
      }
      const body = `**${title}** waits for your review.`
      // Owner is both receiver and sender. An `origin_ref` in `notification` replaces the one
      // built here as a whole; the two are not merged.
      return inbox.send(owner, owner, { body, origin: 'workflow', origin_ref, ...notification })
    },
    // The counterpart of `askForReview`: the two availability flags are swapped and the origin is
    // "workflow_result".
    bringResult(owner, title, workflow_run_id = newId(), notification) {
      const origin_ref = {
        title,
        workflow_run_id,
        review_available: false,
        result_available: true,
        state_generation: 1,
      }
      const result = { body: `**${title}** is done.`, origin: 'workflow_result', origin_ref }
      return inbox.send(owner, owner, { ...result, ...notification })
    },
  }
  return inbox
}
