import { createWorkspace } from '@renderer/app/workspace'
import { createDrafts } from '@renderer/services/drafts/createDrafts'
import type { WayOut } from '@renderer/services/session/instanceRoster'
import { testConnection } from '@renderer/services/session/testing/signIn'
import type { Session } from '@shared/session'
import { chatOnScreen } from '../approvals/approvedChats'
import { createChatApprovals } from '../approvals/createChatApprovals'
import { createScopedChats, type ScopedChats } from '../sideChat/createScopedChats'
import { activeThread } from '../threads/selectors'
import { createCalendarPage } from './calendarPage'
import type { Program } from './program'
import type { Place, World } from './world'

export type ChatWindow = ReturnType<typeof openWindow>

/** The document beside which people chat. */
export const DOCUMENT = 'engineering/Notes/Supplier call.md'

/** A window of the program, without what it draws. */
export function openWindow(world: World, program: Program, first: Place) {
  const { clock, pass } = world
  const page = program.openPage()
  const field = { isFocused: false, onLeft: () => {} }
  const drafts = createDrafts({
    keeper: page.drafts,
    field: {
      isFocused: () => field.isFocused,
      onLeft: (listener) => void (field.onLeft = listener),
    },
  })
  const unfinished = new Set<(way: WayOut) => Promise<void>>()
  const roster = {
    beforeDeploymentSwitch(finish: (way: WayOut) => Promise<void>) {
      unfinished.add(finish)
      return () => void unfinished.delete(finish)
    },
  }
  const workspace = createWorkspace({
    connect: (session) => testConnection(session, { clock, roster }),
    drafts,
    hasLists: true,
    navigate: (address) => queueMicrotask(() => showPage(new URL(address, 'page://window'))),
  })
  const { chat } = workspace
  const connection = workspace.connection.getState
  const calendar = createCalendarPage(chat, connection, program.values)
  const approvals = createChatApprovals({ connection, chat: chatOnScreen(chat) })
  const leaveApprovals = approvals.start()

  function showPage({ pathname, searchParams }: URL) {
    if (pathname !== '/calendar') calendar.close()
    else calendar.goTo(searchParams.get('conversation') ?? undefined)
  }

  let session: ReturnType<typeof signIn> | null = null
  let besides: ScopedChats | null = null
  const window = {
    place: first,
    isLeaving: false,
    chat,
    drafts,
    calendar,
    approvals,
    shown: () => activeThread(chat.store.getState()),
    /** The chat beside the document. */
    beside: () => besides?.getOrCreateScopedChatSession(DOCUMENT) ?? null,
    rotateToken: () => session?.rotateToken(),

    show(place: Place | null) {
      const before = session
      session = place === null ? null : signIn(world, place)
      if (place !== null) window.place = place
      workspace.enter(session)
      before?.end()
      if (calendar.messages()) calendar.open()
      const current = connection()
      const nextFrame = (run: () => void) => clock.after(16, run)
      besides = current && createScopedChats(current, { drafts, nextFrame })
    },
    /** Waits for whatever has to be finished first. */
    async leave(way: WayOut, next: Place | null) {
      window.isLeaving = true
      const finished = Promise.allSettled([...unfinished].map((finish) => finish(way))).then(
        () => void (window.isLeaving = false),
      )
      while (window.isLeaving) await pass(100)
      await finished
      window.show(next)
    },
    focus(isFocused: boolean) {
      field.isFocused = isFocused
      if (!isFocused) field.onLeft()
    },
    /** As a page ends: nothing of it runs on. */
    close() {
      page.close()
      leaveApprovals()
      session?.end()
    },
  }
  window.show(first)
  return window
}

function signIn({ deployments, renewal }: World, place: Place) {
  const { data, origin, sessions } = deployments[place]
  const userId = data.people[0]?.id ?? ''
  const newToken = () => sessions.signIn(userId).access_token
  const life = new AbortController()
  let token = newToken()
  const session: Session = {
    instanceId: `${place}`,
    apiBase: `${origin}/v1`,
    userId,
    accessToken: () => token,
    async replaceToken() {
      if (!renewal.works) throw new Error('The sign-in could not be renewed.')
      token = newToken()
    },
    signal: life.signal,
  }
  return { ...session, rotateToken: () => void (token = newToken()), end: () => life.abort() }
}
