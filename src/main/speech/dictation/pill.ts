import type { DesktopHost } from '@loomwell/desktop-host'
import type { BridgeNoteChannel, DictationOverlayState } from '@shared/bridge'
import type { Clock } from '@shared/time/clock'
import { createOverlayPage } from '../../windows/overlayPage'

const SIZE = { width: 96, height: 40 }
const TOP_DISTANCE = 24
/** The page fades the pill out before it is gone. */
const FADE_MS = 280

/** Tells a person that the microphone listens to them, whatever program they are in. */
export interface Pill {
  open(): void
  /** Whether this desktop has a place for it. */
  isSupported(): Promise<boolean>
  /** Appears quietly: most short presses are meant for other programs. */
  show(): void
  setState(state: DictationOverlayState): void
  setLevel(rms: number): void
  hide(): void
  close(): void
}

export interface PillDeps {
  host: Pick<DesktopHost, 'bridge' | 'windows' | 'screen' | 'notifications'>
  clock: Clock
}

const PAGE_LISTENS: BridgeNoteChannel = 'app:renderer-ready'

export function createPill({ host, clock }: PillDeps): Pill {
  const page = createOverlayPage(host.windows, 'pill.html', { ...SIZE, channels: [PAGE_LISTENS] })
  let state: DictationOverlayState = 'idle'
  let isWanted = false
  let cancelHiding = () => {}
  let withdrawNotification: (() => void) | null = null

  const send = () => page.current()?.send('overlay:state', state)
  function setState(next: DictationOverlayState) {
    state = next
    send()
  }
  // People can speak before the page has loaded, and while it loads again after a crash.
  host.bridge.on(PAGE_LISTENS, send)

  async function place() {
    const area = await host.screen.workAreaNear('pointer')
    page.current()?.setBounds({
      x: Math.round(area.x + (area.width - SIZE.width) / 2),
      y: Math.round(area.y + TOP_DISTANCE),
      ...SIZE,
    })
  }

  async function reveal() {
    if (await page.canShow()) {
      // Where it stood last is better than nowhere.
      await place().catch((error) => console.warn('[overlay] the screen is unknown', error))
      if (isWanted) page.current()?.show()
    } else if (isWanted) {
      // Nobody is listened to without a sign of it.
      withdrawNotification ??= host.notifications.show({
        title: 'Dictation is listening',
        body: 'Release the keys to insert what you said.',
        silent: true,
      })
    }
  }

  return {
    open() {
      page.open()
      // The first question about the screen takes longest.
      place().catch(() => undefined)
    },
    isSupported: page.canShow,
    show() {
      cancelHiding()
      isWanted = true
      // It may have been lost with a browser that crashed again and again.
      page.open()
      setState('arming')
      void reveal()
    },
    setState,
    setLevel: (rms) => page.current()?.send('overlay:level', rms),
    hide() {
      setState('idle')
      isWanted = false
      withdrawNotification?.()
      withdrawNotification = null
      cancelHiding()
      cancelHiding = clock.after(FADE_MS, () => page.current()?.hide())
    },
    close() {
      cancelHiding()
      withdrawNotification?.()
      page.close()
    },
  }
}
