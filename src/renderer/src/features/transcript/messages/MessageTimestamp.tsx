import { dateAndTime } from '@renderer/kit/lib/dateAndTime'

/** When a message was written; nothing where that is unknown. */
export function MessageTimestamp({ createdAt }: { createdAt?: string }) {
  const date = new Date(createdAt ?? Number.NaN)
  if (Number.isNaN(date.getTime())) return null
  return (
    <time dateTime={date.toISOString()} title={date.toLocaleString()}>
      {dateAndTime.format(date)}
    </time>
  )
}
