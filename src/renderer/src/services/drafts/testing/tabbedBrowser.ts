/*
 * Plays a browser in memory, behind the same interface as the windowed program. Each tab holds
 * what was saved and its other values, and outlives its pages: opening a page loads kept drafts
 * from the tab, and closing it saves them back. Sign-ins and the killed state are shared by all
 * tabs.
 */
import type { DraftChange, DraftOwner } from '@shared/bridge'
import { createKeptDrafts, type KeptDrafts } from '@shared/drafts/createKeptDrafts'
import type { Clock } from '@shared/time/clock'
import { createStoredValues } from '@renderer/kit/lib/storedValues'
import { memoryStorage } from '@renderer/kit/testing/memoryStorage'
import { createDrafts } from '../createDrafts'
import { createPageDraftKeeper, type DraftKeeper } from '../draftKeeper'
import type { WindowedProgram } from './windowedProgram'

interface Tab {
  saved: readonly DraftChange[]
  values: Map<string, string>
  /** Null while no page is open there. */
  page: KeptDrafts | null
}

/** The same on the web, where each window is a tab that keeps its drafts for itself. */
export function createTabbedBrowser(clock: Clock, instanceIds: readonly string[]): WindowedProgram {
  const signedIn = new Set(instanceIds)
  const tabs: Tab[] = []
  let isKilled = false

  function load(tab: Tab): KeptDrafts {
    const write = (drafts: readonly DraftChange[]) => {
      // After a kill, saves are dropped without an error, so a tab keeps what it had at that
      // moment.
      if (!isKilled) tab.saved = drafts
    }
    return createKeptDrafts({ read: () => tab.saved, write }, clock)
  }

  return {
    // A tab without a page is loaded from what it saved, so its drafts are listed too. The key
    // 'new' of the first tab becomes 'new in tab 0'.
    draftsOf: (owner: DraftOwner) =>
      Object.fromEntries(
        tabs.flatMap((tab, index) =>
          Object.entries((tab.page ?? load(tab)).read(owner)).map(([key, text]) => [
            `${key} in tab ${index}`,
            text,
          ]),
        ),
      ),

    /** In the tab that has waited longest for it, or in a new one. */
    openPage() {
      const index = tabs.findIndex(({ page }) => !page)
      // Without a free tab the index is -1, and splice would take the last tab, though its page is
      // open. The empty list brings in the default instead.
      const [tab = { saved: [], values: new Map<string, string>(), page: null }] =
        index < 0 ? [] : tabs.splice(index, 1)
      const drafts = load(tab)
      tab.page = drafts
      // A tab goes to the end whenever it is opened, so its number in draftsOf can change.
      tabs.push(tab)
      const page = createPageDraftKeeper(drafts)
      const keeper: DraftKeeper = {
        ...page,
        async write(change) {
          // A write that comes after its page was closed, or for an instance that is logged out,
          // is ignored.
          if (tab.page === drafts && signedIn.has(change.instanceId)) await page.write(change)
        },
      }
      return {
        drafts: createDrafts({ keeper }),
        values: createStoredValues(() => memoryStorage(tab.values)),
        close() {
          // Must come before the page is let go; after a kill it changes nothing.
          drafts.save()
          tab.page = null
        },
      }
    },

    logOut(instanceId) {
      signedIn.delete(instanceId)
      for (const { page, values } of tabs) {
        page?.forget(instanceId)
        // Quotes around the id keep one instance from matching another whose id merely contains
        // it.
        for (const key of values.keys()) if (key.includes(`"${instanceId}"`)) values.delete(key)
      }
    },
    logIn: (instanceId) => void signedIn.add(instanceId),
    kill() {
      isKilled = true
    },
    restart() {
      isKilled = false
    },
    // Everything lies in memory, so there is no folder to remove.
    end() {},
  }
}
