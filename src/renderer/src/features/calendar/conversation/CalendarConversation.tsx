/*
 * Joins the calendar's talk to what is on screen: an open panel with the chat, or the page's own
 * content with a launcher. One `talk` object is made at the top and handed down, and its `isShown`
 * picks the side, which both sides change through `replies.show`. Sending, retrying and taking
 * back go through `talk.messages`, while the draft and the stopping of a turn go straight to the
 * chat. Fast-changing values such as the loudness are read from their stores lower down, so that
 * they do not render the whole tree.
 */
import { Minus } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import {
  activeThread,
  type ComposerApproval,
  EmbeddedChat,
  useChats,
} from '@renderer/features/chat'
import { ChatHistoryLoading } from '@renderer/features/transcript'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { isComposing } from '@renderer/kit/lib/isComposing'
import type { Connection } from '@renderer/services/session/connection'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import { CalendarComposer } from './CalendarComposer'
import './CalendarConversation.css'
import { CalendarLauncher } from './CalendarLauncher'
import { CalendarOrb } from './CalendarOrb'
import { announcement } from './orbState'
import { replyPreview } from './replyPreview'
import { type CalendarTalk, useCalendarTalk } from './useCalendarTalk'

interface CalendarConversationProps {
  connection: Connection
  /** The agent has written into a calendar. */
  onCalendarChanged(): void
  /** Has the place of the conversation while that is closed. */
  children: ReactNode
}

/** People tell the calendar what to change, by typing or by speaking. */
export function CalendarConversation(props: CalendarConversationProps) {
  const { connection, onCalendarChanged, children } = props
  const talk = useCalendarTalk(connection, onCalendarChanged)
  const { isShown } = talk.state
  const place = useRef<HTMLDivElement>(null)
  // Holds the value of the last commit. It starts equal to `isShown`, so mounting does not count
  // as closing.
  const wasShown = useRef(isShown)
  // Acts only on the step from shown to closed, when the button that had the focus may have left
  // with the panel. By then React has already put the launcher in place, so the query finds its
  // orb, and a layout effect moves the focus before the browser paints.
  useLayoutEffect(() => {
    if (wasShown.current && !isShown) recoverFocus(place.current?.querySelector('.calendar-orb'))
    wasShown.current = isShown
  }, [isShown])
  return (
    <div className="calendar-talk" ref={place}>
      <p className="visually-hidden" aria-live="polite">
        {announcement(talk.state)}
      </p>
      {isShown ? (
        <Panel talk={talk} />
      ) : (
        <>
          {children}
          <Launcher talk={talk} />
        </>
      )}
    </div>
  )
}

function Launcher({ talk }: { talk: CalendarTalk }) {
  const { state, replies, speech, record } = talk
  const { level, text } = useStore(speech.store)
  const chat = useChats()
  const lastBefore = useStore(replies.store, (reply) => reply.lastBefore)
  // A stopped answer gets no preview. The empty text lets the launcher fall through to its line
  // about the stop.
  const isPreviewed = state.isWorking || state.unseen === 'ready'
  // The selector returns a string, so changes in the chat that leave the preview as it is cause no
  // render here.
  const preview = useStore(chat.store, (threads) =>
    isPreviewed ? replyPreview(activeThread(threads).messages, lastBefore) : '',
  )
  return (
    <CalendarLauncher
      {...{ state, level, preview }}
      spoken={text}
      onRecord={record}
      onOpen={() => replies.show(true)}
    />
  )
}

function Panel({ talk }: { talk: CalendarTalk }) {
  const { state, replies } = talk
  const close = () => replies.show(false)

  function closeByKey(event: KeyboardEvent) {
    // An Escape that something inside the panel has already used, or that belongs to an input
    // method's composition, leaves the panel open.
    if (event.key !== 'Escape' || event.defaultPrevented || isComposing(event)) return
    event.preventDefault()
    close()
  }

  // The header stands outside the check of `talk.isOpen`, so people can collapse the panel while
  // the history loads. The composer comes with the chat, so there is no field before that.
  return (
    <section
      className="calendar-conversation"
      aria-label="Calendar conversation"
      onKeyDown={closeByKey}
    >
      <header>
        <h2>Calendar</h2>
        {state.isWorking && <span>Working…</span>}
        <IconButton
          variant="borderless"
          size="xs"
          aria-label="Collapse conversation"
          title="Collapse"
          onClick={close}
        >
          <Minus />
        </IconButton>
      </header>
      {talk.isOpen ? (
        <EmbeddedChat
          isEmbedded
          renderComposer={(approval) => <Composer approval={approval} talk={talk} />}
        />
      ) : (
        <ChatHistoryLoading />
      )}
    </section>
  )
}

function Composer({ approval, talk }: { approval: ComposerApproval; talk: CalendarTalk }) {
  const { state, isBusy, messages, replies, speech, record } = talk
  const chat = useChats()
  const { openSettings } = useSettingsNavigation()
  const { level, text } = useStore(speech.store)
  // The selector builds a new object on each call, so `useShallow` compares its fields; without
  // that, each result would look like a change. Emptiness is worked out inside for the same
  // reason: a growing answer leaves it false and causes no render.
  const { key, draft, isEmpty } = useStore(
    chat.store,
    useShallow((threads) => {
      const { key, draft, messages: said } = activeThread(threads)
      return { key, draft, isEmpty: said.length === 0 }
    }),
  )
  // The draft is written under the key of the thread it was read from. The orb closes the panel
  // here, whereas the same orb in the launcher opens it.
  return (
    <CalendarComposer
      {...{ approval, state, draft, isEmpty, isBusy }}
      spoken={text}
      orb={
        <CalendarOrb {...{ state, level }} onRecord={record} onToggle={() => replies.show(false)} />
      }
      onDraftChange={(typed) => chat.setComposerDraft(key, typed)}
      onSubmit={() => messages.submit(draft, 'text')}
      onRetry={messages.retry}
      onTakeBack={messages.takeBack}
      onStop={() => void chat.stopChatGeneration()}
      onSetUpVoice={() => openSettings('speech')}
    />
  )
}
