/*
 * Mounts the schedules page in an element of its own and returns what a test needs to press, read
 * and close it. openWindow signs in through the world, then gives the page its connection and
 * platform by context. Notifications run from the subscription through the events to the tracking,
 * which raises the notices. The functions returned search the page anew at each call, so they hold
 * no outdated elements. Each window has to be closed, or its element and subscription stay behind.
 */
import { fireEvent } from '@testing-library/react'
import { createRoot } from 'react-dom/client'
import { WebSocket } from 'ws'
import { Router } from '@renderer/kit/router/Router'
import { createMemoryHistory } from '@renderer/kit/router/pageHistory'
import { createToastStore } from '@renderer/kit/toasts/toastStore'
import type { DraftKeeper } from '@renderer/services/drafts/draftKeeper'
import {
  createWorkspaceEvents,
  subscribeToKnowledgeEvents,
} from '@renderer/services/loomwell/workspaceEvents'
import { runWebCommand } from '@renderer/services/loomwell/webCommands'
import { createBrandings } from '@renderer/services/session/branding'
import { ConnectionContext } from '@renderer/services/session/connection'
import { createInstanceRoster } from '@renderer/services/session/instanceRoster'
import { type PagePlatform, PlatformContext } from '@renderer/services/session/platform'
import { testConnection } from '@renderer/services/session/testing/signIn'
import { socketsOf } from '@renderer/services/sockets/socket'
import { createScheduleFireTracking } from '../fireToasts/createScheduleFireTracking'
import { SchedulesPage } from '../SchedulesPage'
import type { World } from './world'

export type ScheduleWindow = ReturnType<typeof openWindow>

/** The page as people see it, and the notices above it. */
export function openWindow(world: World, drafts: DraftKeeper) {
  const { clock } = world
  const { session, end } = world.way.signIn()
  const events = createWorkspaceEvents()
  // Connection, platform and subscription share these, so one clock and one set of events serve
  // the whole window.
  const reached = { clock, events, openSocket: socketsOf(WebSocket), webCommands: runWebCommand }
  const connection = testConnection(session, { ...reached, drafts })
  const platform: PagePlatform = {
    ...reached,
    roster: createInstanceRoster(undefined),
    brandings: createBrandings(reached),
  }
  const history = createMemoryHistory()

  const toasts = createToastStore(clock)
  const openedChats: string[] = []
  const tracking = createScheduleFireTracking({
    clock,
    toast: toasts,
    // The chat isn't opened; its id is noted for the test to take.
    openConversation: (id) => openedChats.push(id),
  })
  // Listens before the subscription starts, so that no early frame goes by unheard.
  events.onNotificationFrame(tracking.handleFrame)
  const unsubscribe = subscribeToKnowledgeEvents(
    { onNotificationFrame: events.dispatchNotificationFrame },
    { ...reached, session },
  )

  // Several windows live in one document, and the searches below stay within this element unless
  // told otherwise.
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  root.render(
    <PlatformContext value={platform}>
      <ConnectionContext value={connection}>
        <Router history={history}>
          <SchedulesPage />
        </Router>
      </ConnectionContext>
    </PlatformContext>,
  )

  const buttons = (within: Element = place) => [...within.querySelectorAll('button')]
  // The aria-label goes first, since a button with just an icon has no text to be found by.
  const nameOf = (button: Element) => button.getAttribute('aria-label') ?? button.textContent
  return {
    drafts,
    way: world.way,
    toasts,
    openedChats,
    text: () => place.textContent,
    detail: () => place.querySelector('.list-detail')?.textContent ?? '',
    /** Something can't be pressed for what should have ended by itself. */
    isWaiting: () =>
      place.querySelector('.is-loading, [aria-disabled=true]:not([aria-description])') !== null,
    cards: () => buttons().filter((button) => button.matches('[data-list-entry]')),
    /** Presses what is there and can be pressed; returns whether it was. */
    press(name: string | Element | undefined, within?: Element) {
      // An element is taken as it is, and undefined, as from a pick among no cards, makes press
      // return false.
      const button =
        typeof name === 'string' ? buttons(within).find((each) => nameOf(each) === name) : name
      // aria-disabled doesn't stop a click by itself, so it is checked here along with the real
      // disabled state.
      if (!button || button.matches(':disabled, [aria-disabled=true]')) return false
      fireEvent.click(button)
      return true
    },
    /** The field with this label, in the form that is open. */
    field(label: string) {
      const labels = [...place.querySelectorAll('label')]
      const id = labels.find(({ textContent }) => textContent === label)?.htmlFor
      // Ids made by React may hold characters such as colons, which a # selector would not accept
      // unescaped; as a quoted attribute they do no harm.
      return id ? place.querySelector<HTMLInputElement>(`[id="${id}"]`) : null
    },
    openFromChat: (scheduleId: string) => history.navigate('/schedules', { state: { scheduleId } }),
    /** As a page ends: nothing of it runs on. */
    close() {
      // The page goes first, while its connection still stands. The subscription ends before the
      // notices are dismissed, so that no late frame raises another, and the session ends last.
      root.unmount()
      place.remove()
      unsubscribe()
      tracking.dismissAll()
      end()
    },
  }
}
