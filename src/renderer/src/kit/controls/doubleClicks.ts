const CONTROLS = 'a, button, input, select, textarea, summary, [role], [tabindex]'

/** What a click on this place presses. */
function controlAt(target: EventTarget | null): Element | null {
  if (!(target instanceof Element)) return null
  return target.closest('label')?.control ?? target.closest(CONTROLS)
}

/**
 * The second click of a double click hits whatever has taken the place of the first control by then: it
 * counts only on the control that the first click hit. Returns a function that ends this.
 */
export function guardDoubleClicks(page: Document): () => void {
  let first: Element | null = null
  function onClick(event: MouseEvent) {
    // The keyboard counts no clicks.
    if (event.detail === 0) return
    const control = controlAt(event.target)
    if (event.detail === 1) first = control
    if (!control || control === first) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  page.addEventListener('click', onClick, true)
  return () => page.removeEventListener('click', onClick, true)
}
