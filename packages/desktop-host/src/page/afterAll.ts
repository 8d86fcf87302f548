type PageEvent = 'keydown' | 'contextmenu' | 'click' | 'auxclick'

/**
 * Runs once every other listener has seen the event, whether or not one of them stops it: the
 * page's own controls get it untouched, and what they leave never reaches the browser.
 */
export function afterAllListeners<Type extends PageEvent>(
  type: Type,
  applies: (event: WindowEventMap[Type]) => boolean,
  run: (event: WindowEventMap[Type]) => void,
): void {
  const watch = (event: WindowEventMap[Type]) => {
    if (!applies(event)) return
    const finish = () => {
      removeEventListener(type, finish)
      if (!event.defaultPrevented) run(event)
    }
    // Added while the event is on its way, so it comes after the listeners that exist.
    addEventListener(type, finish)
    for (const name of ['stopPropagation', 'stopImmediatePropagation'] as const) {
      const stop = event[name]
      event[name] = () => {
        finish()
        stop.call(event)
      }
    }
  }
  addEventListener(type, watch, { capture: true })
}
