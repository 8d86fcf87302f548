import { useEffect, useEffectEvent } from 'react'
import { activeConversationId, useChats } from '@renderer/features/chat'
import { sessionValues } from '@renderer/kit/lib/storedValues'
import { usePageLocation } from '@renderer/kit/router/Router'
import { useConnection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import { sessionScopeKey } from '@renderer/services/session/scopeKeys'
import { pageAt } from '../pages'

/** Brings back the chat of a web page. Phones load it anew for whoever has looked at another app meanwhile. */
export function useChatAfterReload() {
  const { store, openChatConversation } = useChats()
  const { bridge } = usePlatform()
  const connection = useConnection()
  const { pathname } = usePageLocation()
  const key =
    connection && !bridge ? `loomwell.chat.shown:${sessionScopeKey(connection.session)}` : null

  const reopen = useEffectEvent((id: string) => {
    if (!activeConversationId(store.getState()) && pageAt(pathname).path === 'chat')
      void openChatConversation(id, { replace: true })
  })

  useEffect(() => {
    if (!key) return
    const last = sessionValues.readText(key)
    const remember = (shown: string | null) =>
      shown ? sessionValues.writeText(key, shown) : sessionValues.remove(key)
    remember(activeConversationId(store.getState()))
    // `useStore` would draw the whole window anew with each chat, in the program, too.
    const stopFollowing = store.subscribe((state, before) => {
      const shown = activeConversationId(state)
      if (shown !== activeConversationId(before)) remember(shown)
    })
    if (last) reopen(last)
    return stopFollowing
  }, [key, store])
}
