import { useEffect, useRef } from 'react'
import type { ChatWindowBootstrap, DocumentWindowBootstrap, LoomwellBridge } from '@shared/bridge'
import type { AuthSessionController } from '@renderer/features/signIn'
import type { ChatThreadController } from '@renderer/features/chat'
import type { DocumentReaderController } from '@renderer/features/documents'
import { useEventCount } from '@renderer/services/useEventCount'

type SingleWindowBootstrap = ChatWindowBootstrap | DocumentWindowBootstrap
type SignedIn = Pick<
  AuthSessionController,
  'session' | 'authReady' | 'authScreenStep' | 'activeInstanceId'
>

/**
 * Whether a window with a single chat or document shows it to the one it was opened for:
 * - "waiting" while the session is being checked
 * - "over" once somebody else or nobody is signed in, or another deployment is on screen
 */
export function singleWindowPhase(
  bootstrap: SingleWindowBootstrap,
  { session, authReady, authScreenStep, activeInstanceId }: SignedIn,
): 'waiting' | 'ready' | 'over' {
  if (!authReady) return 'waiting'
  if (activeInstanceId !== bootstrap.instanceId) return 'over'
  if (!session) return authScreenStep === 'signin' ? 'over' : 'waiting'
  const isForUser = bootstrap.role !== 'chat' || bootstrap.userId === session.userId
  return isForUser ? 'ready' : 'over'
}

/** Closes such a window when it is over. Returns whether it may show what it holds. */
function useSingleWindow(
  bootstrap: SingleWindowBootstrap | null,
  auth: SignedIn,
  bridge?: LoomwellBridge,
): boolean {
  const phase = bootstrap && singleWindowPhase(bootstrap, auth)
  useEffect(() => {
    if (phase === 'over') void bridge?.documentWindow.closeSelf()
  }, [phase, bridge])
  return phase === 'ready'
}

/** Keeps a chat window on its conversation, and the conversation as new as the last look at it. */
export function useChatWindow(
  bootstrap: ChatWindowBootstrap | null,
  auth: SignedIn,
  { openChatConversation }: ChatThreadController,
  bridge?: LoomwellBridge,
): boolean {
  const isReady = useSingleWindow(bootstrap, auth, bridge)
  const conversationId = isReady ? bootstrap?.conversationId : undefined
  const looks = useEventCount('focus')
  const isOpening = useRef(false)

  useEffect(() => {
    if (!conversationId || isOpening.current) return
    isOpening.current = true
    void openChatConversation(conversationId).finally(() => {
      isOpening.current = false
    })
  }, [conversationId, openChatConversation, looks])

  return isReady
}

/** Opens the document of a document window. */
export function useDocumentWindow(
  bootstrap: DocumentWindowBootstrap | null,
  auth: SignedIn,
  { openLoomwellPath }: DocumentReaderController,
  bridge?: LoomwellBridge,
): void {
  const path = useSingleWindow(bootstrap, auth, bridge) ? bootstrap?.path : undefined
  useEffect(() => {
    if (path) openLoomwellPath(path)
  }, [path, openLoomwellPath])
}
