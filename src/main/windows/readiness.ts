import type { HostBridge, HostWindow } from '@loomwell/desktop-host'
import type { BridgeNoteChannel } from '@shared/bridge'

const PAGE_LISTENS: BridgeNoteChannel = 'app:renderer-ready'

/** Knows which pages listen, and holds what is meant for those that do not yet. */
export interface Readiness {
  follow(window: HostWindow): void
  isReady(window: HostWindow): boolean
  /** Runs at once when the page listens, else when it does; never when the window closes first. */
  whenReady(window: HostWindow, run: () => void): void
}

export function createReadiness(bridge: HostBridge): Readiness {
  const pages = new WeakMap<HostWindow, { isReady: boolean; held: (() => void)[] }>()

  bridge.on(PAGE_LISTENS, ({ window }) => {
    const page = window && pages.get(window)
    if (!page) return
    page.isReady = true
    for (const run of page.held.splice(0)) run()
  })

  return {
    follow(window) {
      const page = { isReady: false, held: [] }
      pages.set(window, page)
      for (const onNextPage of [window.onLoadStarted, window.onBegunAnew]) {
        onNextPage(() => (page.isReady = false))
      }
      window.onClosed(() => pages.delete(window))
    },
    isReady: (window) => pages.get(window)?.isReady ?? false,
    whenReady(window, run) {
      const page = pages.get(window)
      if (page?.isReady) run()
      else page?.held.push(run)
    },
  }
}
