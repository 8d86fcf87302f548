import { SteerQueuedMessage } from '@renderer/features/transcript'
import type { SteeringText } from '../threads/unacceptedMessages'

/** What the running turn has not taken yet. */
export const MessagesOnTheirWay = ({ steering }: { steering: readonly SteeringText[] }) =>
  steering.map(({ id, text, attachments }) => (
    <div key={id} className="message message--user">
      <SteerQueuedMessage text={text} attachments={attachments} />
    </div>
  ))
