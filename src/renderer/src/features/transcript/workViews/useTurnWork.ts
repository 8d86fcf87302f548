import { type RefObject, useEffect, useState } from 'react'
import type { StoredTurnPresentation } from '@renderer/services/loomwell/chatConversation'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import { useConnection } from '@renderer/services/session/connection'
import { onePerConnection } from '@renderer/services/session/onePerConnection'
import type { TurnWorkItem } from '../turnWork/records'
import { createTurnWorkReader } from './createTurnWorkReader'

const readerOf = onePerConnection(({ session, transport, clock }) =>
  createTurnWorkReader({
    client: createChatClient(transport),
    clock,
    signal: session.signal,
  }),
)

/** How far from the visible part of a transcript its turns are read. */
const NEAR = '1000px'

/** Whether an element has come near the part of its surroundings that can be seen. */
function useWasNear(element: RefObject<Element | null>): boolean {
  const [wasNear, setWasNear] = useState(false)
  useEffect(() => {
    if (wasNear || !element.current) return
    const observer = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && setWasNear(true),
      { rootMargin: NEAR, scrollMargin: NEAR },
    )
    observer.observe(element.current)
    return () => observer.disconnect()
  }, [element, wasNear])
  return wasNear
}

interface TurnWork {
  /** Absent until it was read. */
  items?: readonly TurnWorkItem[]
  /** The deployment refuses to tell. */
  isRefused: boolean
}

/** What the agent of a stored turn did; read once the element that shows it comes into view. */
export function useTurnWork(
  turn: StoredTurnPresentation | undefined,
  element: RefObject<Element | null>,
): TurnWork {
  const connection = useConnection()
  const isNear = useWasNear(element)
  const [read, setRead] = useState<TurnWork & { presentationId?: string }>({ isRefused: false })
  const known = connection && turn && readerOf(connection).known(turn)

  useEffect(() => {
    if (!connection || !turn || !isNear || known) return
    const { presentation_id: presentationId } = turn
    const { session } = connection
    const leaving = new AbortController()
    const signal = AbortSignal.any([leaving.signal, session.signal])
    readerOf(connection)
      .follow(turn, (items) => setRead({ presentationId, items, isRefused: false }), signal)
      .catch(() => {
        if (!signal.aborted) setRead({ presentationId, isRefused: true })
      })
    return () => leaving.abort()
  }, [connection, turn, isNear, known])

  if (known) return { items: known, isRefused: false }
  return read.presentationId === turn?.presentation_id ? read : { isRefused: false }
}
