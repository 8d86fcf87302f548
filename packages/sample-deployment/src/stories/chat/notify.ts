import { HOUR, isoTime } from '../../clock.ts'
import type { ChatAgent } from './chatAgent.ts'

interface Note {
  /** The first name of a colleague. */
  to: string
  body: string
  priority: 'high' | 'normal'
  /** After how many hours it is delivered. */
  inHours: number
}

/** Sends a colleague a note, at once or later. */
export async function notify(agent: ChatAgent, { body, inHours, priority, to }: Note) {
  const { clock, data } = agent.world
  const recipient = data.people.find(({ full_name }) => full_name?.startsWith(to)) ?? agent.user
  const scheduled = inHours > 0
  const status = scheduled ? 'scheduled' : 'active'
  const sent = data.inbox.send(recipient, agent.user, { body, priority, status })
  await agent.call({
    activity: 'notification_sent',
    tool: 'sendNotification',
    message: `Notification sent to ${recipient.full_name}`,
    notification_id: sent.id,
    recipient_name: recipient.full_name,
    created_at: sent.created_at,
    scheduled,
    scheduled_for: scheduled ? isoTime(clock.now() + inHours * HOUR) : null,
    body,
    priority,
  })
}
