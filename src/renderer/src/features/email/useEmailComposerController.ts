import { useEffect, useEffectEvent, useMemo } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { toast } from '@renderer/kit/toasts/toastStore'
import type { Connection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import { createEmailComposer, type EmailComposer } from './createEmailComposer'
import sendSound from './woosh.mp3'

function playSendSound() {
  const sound = new Audio(sendSound)
  sound.volume = 0.5
  sound.play().catch(() => undefined) // The e-mail is sent, heard or not.
}

const NOBODY = createStore(() => ({ status: 'closed' }) as const)

/** Made once for a window and its person; null while nobody is signed in. */
export function useEmailComposerController(connection: Connection | null): {
  composer: EmailComposer | null
  /** When it was opened last; 0 while it is closed. */
  openedAs: number
} {
  const { bridge } = usePlatform()
  const composer = useMemo(() => {
    if (!connection) return null
    const created: EmailComposer = createEmailComposer({
      connection,
      bridge,
      playSendSound,
      onReplaced: (restore) =>
        toast.info('Your changes gave way to the newer draft.', {
          duration: null,
          action: { label: 'Bring them back', onClick: restore },
        }),
      onUnsent: (message, conversationId) =>
        toast.error(`The email was not sent. ${message}`, {
          duration: null,
          action: {
            label: 'Open composer',
            onClick: () => created.openForConversation(conversationId),
          },
        }),
    })
    return created
  }, [connection, bridge])

  const close = useEffectEvent(() => composer?.close())
  useEffect(
    () => connection?.events.onChatActivity((event) => composer?.followActivity(event)),
    [connection, composer],
  )
  useEffect(() => () => close(), [])
  const openedAs = useStore(composer?.store ?? NOBODY, (state) =>
    state.status === 'closed' ? 0 : state.openedAs,
  )
  return { composer, openedAs }
}
