/*
 * Greets the current user with the date and a salutation, both taken from one moment that is fixed
 * when the greeting mounts.
 */
import { useState } from 'react'
import { useCurrentUser } from '@renderer/services/session/currentUser'

/**
 * The undefined locale takes the default of the browser.
 */
const today = new Intl.DateTimeFormat(undefined, {
  weekday: 'long',
  month: 'long',
  day: 'numeric',
})

/**
 * Takes a local hour from 0 to 23: 11 is still morning, 12 is afternoon and 18 is evening.
 */
function salutation(hour: number): string {
  if (hour < 12) return 'Good Morning'
  return hour < 18 ? 'Good Afternoon' : 'Good Evening'
}

/** Stands above the field of an empty chat. */
export function ChatGreeting() {
  const user = useCurrentUser()
  const [now] = useState(() => new Date())
  // With neither name nor email the filter below drops the gap, and no comma is left over.
  const name = user?.full_name || user?.email
  return (
    <header className="chat-greeting">
      <p>{today.format(now)}</p>
      <strong>{[salutation(now.getHours()), name].filter(Boolean).join(', ')}</strong>
    </header>
  )
}
