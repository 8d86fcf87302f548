import type { DraftOwner } from '@shared/bridge'
import { createKeptDrafts } from '@shared/drafts/createKeptDrafts'
import { uniqueId } from '@shared/ids/uniqueId'
import type { Clock } from '@shared/time/clock'
import type { StoredValues } from '@renderer/kit/lib/storedValues'
import { whenPageCloses, whenPageReturns } from '@renderer/kit/lib/whenPageCloses'
import { CLIENT_ID } from '../loomwell/clientId'
import { storedSignIn } from '../session/signInRecord'
import { createPageDraftKeeper, type DraftKeeper } from './draftKeeper'
import { announcePage, openPages } from './openPages'
import { createTabStorage } from './tabStorage'

interface TabPorts {
  /** What the tab keeps through a reload. */
  tab: StoredValues
  /** What all tabs of the browser share. */
  browser: StoredValues
  clock: Clock
}

/** Names the page of the tab that writes them. */
const WRITER = 'loomwell.drafts.writer'
/** Names the time until somebody logs out, in the browser and beside what a tab has kept since. */
const STAY = 'loomwell.drafts.stay'

/** Takes the place of this page's name once it is closed. As long as that, it finds room in a full tab, too. */
const LEFT = `-${CLIENT_ID.slice(1)}`

/** On the web the tab itself keeps what the program keeps on the disk: through a reload, and until it is closed. */
export function createTabDraftKeeper({ tab, browser, clock }: TabPorts): DraftKeeper {
  const drafts = createKeptDrafts(createTabStorage(tab), clock)
  const page = createPageDraftKeeper(drafts)
  const signIn = storedSignIn(browser)
  /** Whose drafts this page keeps. */
  let person: string | null = null
  let isClosing = false

  /** A duplicated tab begins with a copy. The first one goes on with it, and nothing is sent by both. */
  async function leaveCopy() {
    if ((await openPages()).has(tab.readText(WRITER) ?? '')) drafts.forget()
    beginWriting()
  }
  function beginWriting() {
    announcePage()
    tab.writeText(WRITER, CLIENT_ID)
  }
  let ready = leaveCopy()

  /** Somebody has logged out. */
  function forget() {
    drafts.forget()
    tab.removeAll(() => true)
    person = null
    beginWriting()
  }

  const hasSignIn = (userId: string | null) => signIn.read()?.user?.id === userId

  /** Since this tab has begun to keep texts, also while no page of it was there to hear of it. */
  function hasLoggedOut(): boolean {
    const stay = tab.readText(STAY)
    return stay !== null && stay !== browser.readText(STAY)
  }
  function beginStay() {
    if (!browser.readText(STAY)) browser.writeText(STAY, uniqueId())
    const stay = browser.readText(STAY)
    if (stay && stay !== tab.readText(STAY)) tab.writeText(STAY, stay)
  }

  /**
   * After a log-out, also in another tab, nothing from before is left, and nothing that comes late is taken. Whoever has
   * signed in again before this page heard of it keeps what is on screen.
   */
  function isSignedIn({ userId }: DraftOwner): boolean {
    const isThere = hasSignIn(userId)
    if (hasLoggedOut() && !(isThere && userId === person)) forget()
    if (isThere) {
      person = userId
      beginStay()
    }
    return userId === person
  }

  browser.onRemovedElsewhere(STAY, () => {
    if (!hasSignIn(person)) forget()
  })
  whenPageCloses(() => {
    isClosing = true
    tab.writeText(WRITER, LEFT)
    drafts.save()
  })
  whenPageReturns(() => {
    const isAsBefore = tab.readText(WRITER) === LEFT && !hasLoggedOut()
    if (isAsBefore) {
      isClosing = false
      beginWriting()
    } else {
      // What still runs here knows nothing of the later page's texts.
      ready = new Promise(() => {})
      location.reload()
    }
  })

  return {
    async read(owner) {
      await ready
      return isSignedIn(owner) ? page.read(owner) : {}
    },
    async write(change) {
      await ready
      if (!isSignedIn(change)) return
      await page.write(change)
      if (isClosing) drafts.save()
    },
    onChanged: page.onChanged,
    forget() {
      browser.remove(STAY)
      forget()
    },
  }
}
