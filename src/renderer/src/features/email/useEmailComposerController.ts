import { useEffect, useEffectEvent, useMemo } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { toast, type ToastVariant } from '@renderer/kit/toasts/toastStore'
import type { OpenEmailComposer } from '@renderer/services/workspace/emailComposer'
import type { Connection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import type { EmailComposer } from './createEmailComposer'
import { createEmailComposers } from './createEmailComposers'
import sendSound from './woosh.mp3'

function playSendSound() {
  const sound = new Audio(sendSound)
  sound.volume = 0.5
  sound.play().catch(() => undefined) // The e-mail is sent, heard or not.
}

/** Stays until somebody closes it or what is returned is called. */
function tell(variant: ToastVariant, message: string, label: string, onClick: () => void) {
  const id = toast.show(message, { variant, duration: null, action: { label, onClick } })
  return () => toast.dismiss(id)
}

const NOBODY = createStore(() => ({ status: 'closed' }) as const)

interface ChatOnScreen {
  conversationId: string | null
  openConversation(id: string): void
}

/** Made once for a window and its person. Each chat has its own e-mails beside it. */
export function useEmailComposerController(
  connection: Connection | null,
  { conversationId, openConversation }: ChatOnScreen,
): {
  /** Null while nobody is signed in. */
  openForConversation: OpenEmailComposer | null
  /** That of the chat on screen. */
  composer: EmailComposer | null
  /** When it was opened last; 0 while it is closed. */
  openedAs: number
} {
  const { bridge } = usePlatform()
  const composers = useMemo(
    () =>
      connection &&
      createEmailComposers({
        connection,
        bridge,
        onSent([first, ...others]) {
          playSendSound()
          const more = others.length > 0 ? ` and ${others.length} more` : ''
          toast.success(`Email sent to ${first}${more}`)
        },
        openConversation,
        onReplaced: (restore) =>
          tell('info', 'Your changes gave way to the newer draft.', 'Bring them back', restore),
        onUnsent: (message, openAgain) =>
          tell('error', `The email was not sent. ${message}`, 'Open composer', openAgain),
      }),
    [connection, bridge, openConversation],
  )

  const close = useEffectEvent(() => composers?.closeAll())
  useEffect(
    () => connection?.events.onChatActivity((event) => composers?.followActivity(event)),
    [connection, composers],
  )
  useEffect(() => composers?.enter(conversationId), [composers, conversationId])
  useEffect(() => () => close(), [])
  const composer = conversationId === null ? null : (composers?.of(conversationId) ?? null)
  const openedAs = useStore(composer?.store ?? NOBODY, (state) =>
    state.status === 'closed' ? 0 : state.openedAs,
  )
  return { openForConversation: composers?.open ?? null, composer, openedAs }
}
