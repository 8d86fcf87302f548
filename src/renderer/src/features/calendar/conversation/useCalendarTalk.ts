/*
 * Joins the messages, replies and speech of the calendar into one state for the button and the
 * panel. Speech hands its text to the messages, the replies follow those messages, and the stores
 * of all three are read back into a TalkState. The conversation in the address decides which
 * messages are used: when it changes, messages and speech are made anew, while the replies last as
 * long as the chat.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import {
  activeThread,
  CALENDAR_REUSE_MS,
  type ChatThreadController,
  useChats,
} from '@renderer/features/chat'
import { useHasPassed } from '@renderer/kit/controls/useHasPassed'
import { localValues, sessionValues } from '@renderer/kit/lib/storedValues'
import { useSearchParams } from '@renderer/kit/router/Router'
import type { Connection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import { createCalendarMessages } from './createCalendarMessages'
import { createCalendarReplies } from './createCalendarReplies'
import { createCalendarSpeech } from './createCalendarSpeech'
import type { TalkState } from './orbState'
import { useSpeechReady } from './useSpeechReady'

export type CalendarTalk = ReturnType<typeof useCalendarTalk>

/** All that happens between a person and the calendar's agent while the calendar is open. */
export function useCalendarTalk(connection: Connection, onCalendarChanged: () => void) {
  const chat = useChats()
  const { bridge } = usePlatform()
  const [search, setSearch] = useSearchParams()
  const conversationId = search.get('conversation') || undefined
  // Effect events call the newest callback without being dependencies, so a new function from the
  // parent doesn't restart the messages or replies.
  const tellOfChange = useEffectEvent(onCalendarChanged)
  const forgetConversation = useEffectEvent(() => setSearch({}, { replace: true }))

  const replies = useMemo(() => createCalendarReplies(chat), [chat])
  const { messages, speech } = useMemo(() => {
    const { clock, session } = connection
    const messages = createCalendarMessages({
      chat,
      clock,
      session,
      conversationId,
      // Where its draft lies, too.
      values: bridge ? localValues : sessionValues,
    })
    // Made together with the messages, so that what is spoken goes to the same conversation that
    // is on screen.
    const speech = createCalendarSpeech(bridge?.speech, (text) => messages.submit(text, 'voice'))
    return { messages, speech }
  }, [connection, chat, bridge, conversationId])
  // Before the next page is drawn, so that it shows the chat from before.
  useLayoutEffect(() => messages.start(() => forgetConversation()), [messages])
  useEffect(() => replies.start(messages, () => tellOfChange()), [replies, messages])
  // Opens the panel for a conversation named in the address; when the name goes away, nothing is
  // hidden here.
  useLayoutEffect(() => {
    if (conversationId) replies.show(true)
  }, [replies, conversationId])

  const isSpeechReady = useSpeechReady()
  const { isOpen, isSending, pending, error } = useStore(messages.store)
  const isListening = isOpen && isSpeechReady
  useEffect(() => (isListening ? speech.start() : undefined), [isListening, speech])

  // The selector builds a new object each time; the shallow comparison keeps equal fields from
  // counting as a change.
  const { isBusy, acceptedAt } = useStore(
    chat.store,
    useShallow((state) => {
      const { calendarAcceptedAt, status } = activeThread(state)
      // Until the calendar's conversation is open, another chat is on screen.
      return { isBusy: isOpen && status === 'streaming', acceptedAt: calendarAcceptedAt }
    }),
  )
  const isWorking = isBusy || isSending
  // A conversation named in the address doesn't expire, nor does one that is still at work.
  const canExpire = isOpen && !isWorking && conversationId === undefined
  useExpiry(canExpire ? acceptedAt : undefined, chat, replies.forget)

  const { phase, error: speechError } = useStore(
    speech.store,
    useShallow(({ phase, error }) => ({ phase, error })),
  )
  const { isShown, unseen } = useStore(replies.store)
  // A pending message counts as unconfirmed once sending has ended. While it is being sent,
  // isWorking and isDisabled are true and isUnconfirmed is false, so the button offers progress
  // and not the panel.
  const state: TalkState = {
    phase,
    isSpeechReady,
    canSetUpVoice: bridge !== undefined && !isSpeechReady,
    isShown,
    unseen,
    isWorking,
    isUnconfirmed: pending !== null && !isSending,
    isDisabled: !isOpen || isSending || pending !== null,
    error: error || speechError,
  }
  return {
    state,
    isOpen,
    isBusy,
    messages,
    replies,
    speech,
    record() {
      replies.forget()
      void speech.toggle()
    },
  }
}

function useExpiry(
  acceptedAt: string | undefined,
  chat: ChatThreadController,
  forgetReply: () => void,
) {
  // A time that is absent or can't be parsed gives NaN, which is passed on as null instead of a
  // deadline.
  const acceptedMs = Date.parse(acceptedAt ?? '')
  const isOver = useHasPassed(Number.isNaN(acceptedMs) ? null : acceptedMs + CALENDAR_REUSE_MS)
  useEffect(() => {
    if (!isOver) return
    forgetReply()
    chat.expireCalendarConversation()
  }, [isOver, chat, forgetReply])
}
