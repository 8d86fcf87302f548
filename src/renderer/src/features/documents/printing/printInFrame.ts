import { type Clock, systemClock } from '@shared/time/clock'

/** Without the right to the program's own origin, so that nothing in the frame reaches it. */
const PRINT_SANDBOX =
  'allow-forms allow-modals allow-popups allow-popups-to-escape-sandbox allow-scripts'
const PRINT_TRIGGER = "<script>addEventListener('load', () => print())</script>"
const LIMIT_MS = 20_000

function buildSandboxedPrintFrame(html: string): HTMLIFrameElement {
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', PRINT_SANDBOX)
  frame.setAttribute('aria-hidden', 'true')
  frame.title = 'Print preview'
  frame.style.cssText = 'position:fixed;top:-10000px;left:-10000px;width:0;height:0;border:0'
  // Behind the end of the page it still belongs to its body, and no text of the page can be taken for that end.
  frame.srcdoc = html + PRINT_TRIGGER
  return frame
}

/** Has the browser print a page; its frame goes once people are back in the window. */
export function printInFrame(html: string, clock: Clock = systemClock) {
  const frame = buildSandboxedPrintFrame(html)
  const cancel = clock.after(LIMIT_MS, remove)
  function remove() {
    cancel()
    window.removeEventListener('focus', remove)
    frame.remove()
  }
  window.addEventListener('focus', remove)
  document.body.append(frame)
}
