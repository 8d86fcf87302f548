import { useEffect, useEffectEvent } from 'react'
import { useStore } from 'zustand'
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
  const shown = useStore(store, activeConversationId)
  const key =
    connection && !bridge ? `loomwell.chat.shown:${sessionScopeKey(connection.session)}` : null

  const reopen = useEffectEvent((place: string) => {
    const id = sessionValues.readText(place)
    if (id && !shown && pageAt(pathname).path === 'chat')
      void openChatConversation(id, { replace: true })
  })
  useEffect(() => {
    if (key) reopen(key)
  }, [key])

  useEffect(() => {
    if (key && shown) sessionValues.writeText(key, shown)
    else if (key) sessionValues.remove(key)
  }, [key, shown])
}
