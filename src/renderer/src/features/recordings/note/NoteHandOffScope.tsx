/*
 * Holds the hand-off of meeting notes above the pages, so that a change of page does not end it.
 * It is made from the session, the chats and the router, shared through a context, and resumed
 * once it exists. Without a connection, or outside the main window, the context holds null.
 */
import { createContext, type ReactNode, useContext, useEffect, useMemo } from 'react'
import { useChats, useReasoningEffort } from '@renderer/features/chat'
import { useNavigate } from '@renderer/kit/router/Router'
import { toast } from '@renderer/kit/toasts/toastStore'
import { useConnection } from '@renderer/services/session/connection'
import { useIsMainWindow } from '@renderer/services/session/windowBootstrap'
import { createNoteHandOff, type NoteHandOff } from './createNoteHandOff'

const NoteHandOffContext = createContext<NoteHandOff | null>(null)

/** Null in windows that send no notes. */
export const useNoteHandOff = (): NoteHandOff | null => useContext(NoteHandOffContext)

/** Sends the notes of meetings for as long as somebody is signed in, whatever page they look at. */
export function NoteHandOffScope({ children }: { children: ReactNode }) {
  const connection = useConnection()
  const isMainWindow = useIsMainWindow()
  const chat = useChats()
  const reasoning = useReasoningEffort()
  const navigate = useNavigate()

  // A change in any of these values makes a new hand-off, with its own store, so it never works
  // with an old connection. `toast` is a module import and needs no place in the list.
  const handOff = useMemo(
    () =>
      connection && isMainWindow
        ? createNoteHandOff({
            connection,
            chat,
            reasoning,
            toast,
            // The id is encoded so that it stays one parameter: 'a&b' becomes 'a%26b' and does not
            // cut the query short.
            openRecording: (id) =>
              navigate(`/recordings?recording=${encodeURIComponent(id)}&tab=summary`),
          })
        : null,
    [connection, isMainWindow, chat, reasoning, navigate],
  )
  // Runs again for each new hand-off. `void` drops the result, because React would take a returned
  // value for a cleanup function.
  useEffect(() => void handOff?.resume(), [handOff])
  return <NoteHandOffContext value={handOff}>{children}</NoteHandOffContext>
}
