import type { ProtocolSession } from './protocol'

export type Bounds = { windowState?: 'normal' | 'minimized' | 'maximized' | 'fullscreen' } & {
  [side in 'left' | 'top' | 'width' | 'height']?: number
}

/** A window as it stands on the screen, around its page. */
export interface WindowFrame {
  bounds(): Promise<Bounds>
  setBounds(bounds: Bounds): Promise<void>
}

export function findFrame(browser: ProtocolSession, targetId: string): WindowFrame {
  const found = browser.send('Browser.getWindowForTarget', { targetId })
  found.catch(() => {
    // Whoever asks for the frame gets to know that it is gone.
  })
  return {
    async bounds() {
      const { windowId } = await found
      return (await browser.send('Browser.getWindowBounds', { windowId })).bounds
    },
    async setBounds(bounds) {
      const { windowId } = await found
      await browser.send('Browser.setWindowBounds', { windowId, bounds })
    },
  }
}
