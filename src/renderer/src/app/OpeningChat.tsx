import { useWindowStatus } from '@renderer/services/workspace/windowStatus'

/** Stands in a window with a single chat until that is there. */
export function OpeningChat() {
  const { error } = useWindowStatus()
  return (
    <main className="opening-chat">
      {error ? <p role="alert">{error}</p> : <p role="status">Opening conversation…</p>}
    </main>
  )
}
