import { useEffect, useEffectEvent } from 'react'
import { useStore } from 'zustand'
import { activeConversationId, useChats } from '@renderer/features/chat'
import { sessionValues } from '@renderer/kit/lib/storedValues'
import { usePageLocation } from '@renderer/kit/router/Router'
import { useConnection } from '@renderer/services/session/connection'
import { sessionScopeKey } from '@renderer/services/session/scopeKeys'
import { pageAt } from './pages'

/** Brings back the chat of a web page. Phones load it anew for whoever has looked at another app meanwhile. */
export function ChatAfterReload() {
  const { store, openChatConversation } = useChats()
  const shown = useStore(store, activeConversationId)
  const connection = useConnection()
  const { pathname } = usePageLocation()
  const key = connection && `loomwell.chat.shown:${sessionScopeKey(connection.session)}`

  const reopen = useEffectEvent(() => {
    const last = key && sessionValues.readText(key)
    if (last && !shown && pageAt(pathname).path === 'chat')
      void openChatConversation(last, { replace: true })
  })
  useEffect(() => reopen(), [key])
  useEffect(() => {
    if (key) sessionValues.writeText(key, shown ?? '')
  }, [key, shown])
  return null
}
