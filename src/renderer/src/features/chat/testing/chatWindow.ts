/*
 * Builds a window for tests out of a workspace, its chat, calendar, approvals and side chats, all
 * on one page of the program and on the clock of the world. Showing a place signs in there and
 * hands the session to the workspace; leaving lets registered work finish first, then shows the
 * next place or none.
 */
import { createWorkspace } from '@renderer/app/workspace'
import type { WayOut } from '@renderer/services/session/instanceRoster'
import { testConnection } from '@renderer/services/session/testing/signIn'
import type { WindowedProgram } from '@renderer/services/drafts/testing/windowedProgram'
import { chatOnScreen } from '../approvals/approvedChats'
import { createChatApprovals } from '../approvals/createChatApprovals'
import { createScopedChats, type ScopedChats } from '../sideChat/createScopedChats'
import { activeThread } from '../threads/selectors'
import { createCalendarPage } from './calendarPage'
import type { Place, World } from './world'

export type ChatWindow = ReturnType<typeof openWindow>

/** The document beside which people chat. */
export const DOCUMENT = 'engineering/Notes/Supplier call.md'

/** A window of the program, without what it draws. */
export function openWindow(world: World, program: WindowedProgram, first: Place) {
  const { clock, pass } = world
  const page = program.openPage()
  const { drafts } = page
  // What has to be done before the window leaves its deployment. Whoever registers here gets back
  // the function that takes it out again.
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
    // Put off until the running code is done, since the calendar is made only further down. The
    // base only makes relative addresses parse; showPage reads path and query.
    navigate: (address) => queueMicrotask(() => showPage(new URL(address, 'page://window'))),
  })
  const { chat } = workspace
  const connection = workspace.connection.getState
  const calendar = createCalendarPage(chat, connection, page.values)
  const approvals = createChatApprovals({ connection, chat: chatOnScreen(chat) })
  const leaveApprovals = approvals.start()

  function showPage({ pathname, searchParams }: URL) {
    if (pathname !== '/calendar') calendar.close()
    else calendar.goTo(searchParams.get('conversation') ?? undefined)
  }

  let end = () => {}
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
    /** To the deployment on screen. */
    get way() {
      return world.ways[window.place]
    },

    show(place: Place | null) {
      // Kept until the workspace has entered the next session, so that the old sign-in ends only
      // when it is no longer in use.
      const endBefore = end
      const signedIn = place === null ? null : world.ways[place].signIn()
      end = signedIn?.end ?? (() => {})
      if (place !== null) window.place = place
      workspace.enter(signedIn?.session ?? null)
      endBefore()
      // The messages hold the clock and session they were made with, so an open calendar has to
      // start again; without a connection this just closes it.
      if (calendar.messages()) calendar.open()
      const current = connection()
      const nextFrame = (run: () => void) => clock.after(16, run)
      // Side chats belong to one connection and are made anew with each; without one, beside gives
      // null.
      besides = current && createScopedChats(current, { drafts, nextFrame })
    },
    /** Waits for whatever has to be finished first. */
    async leave(way: WayOut, next: Place | null) {
      window.isLeaving = true
      // Settled rather than all: work that fails does not keep the window from leaving.
      const finished = Promise.allSettled([...unfinished].map((finish) => finish(way))).then(
        () => void (window.isLeaving = false),
      )
      // Moves the world on by 100 ms at a time, as the work may be waiting for its clock.
      while (window.isLeaving) await pass(100)
      await finished
      window.show(next)
    },
    /** As a page ends: nothing of it runs on. */
    close() {
      page.close()
      leaveApprovals()
      end()
    },
  }
  window.show(first)
  return window
}
