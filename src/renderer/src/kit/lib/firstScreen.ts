import type { Startable } from '@shared/startable'

/** Settles when people see the first screen; null from then on. */
let beingDrawn: Promise<unknown> | null = null

/** While the first screen is drawn: what is started by `startOnceSeen` waits, and people do not wait for it. */
export function drawFirst(isSeen: Promise<unknown>) {
  const end = () => {
    beingDrawn = null
  }
  beingDrawn = isSeen.then(end, end)
}

/** Starts it, but not before people see the first screen. */
export function startOnceSeen(wanted: Startable): () => void {
  if (!beingDrawn) return wanted.start()
  let isWanted = true
  let stop = () => {}
  void beingDrawn.then(() => {
    if (isWanted) stop = wanted.start()
  })
  return () => {
    isWanted = false
    stop()
  }
}
