// Lays a deck out for the printer, and says so by the title of its page.
// oxlint-disable-next-line no-unused-vars
function startDeckPaper({ SETTINGS, title, printsItself }) {
  /** Ten seconds in all. On a busy machine each step lasts longer, and so does the layout. */
  const STEPS = 100
  const STEP_MS = 100
  let isReady = false

  function finish() {
    isReady = true
    const style = document.createElement('style')
    // In whole points, as the browser cuts paper, and a little more: at a smaller page's edge a line would stay white.
    style.textContent = '@page { size: 749.2pt 546.2pt; margin: 0 }'
    document.head.append(style)
    document.title = title
    if (printsItself) print()
  }

  function waitForLayout(steps) {
    if (isReady) return
    if (steps > 0) setTimeout(() => requestAnimationFrame(() => waitForLayout(steps - 1)), STEP_MS)
    else parent.postMessage({ type: 'lw:print-failed' }, '*')
  }

  // What was laid out last is drawn two frames later.
  Reveal.on('pdf-ready', () => requestAnimationFrame(() => requestAnimationFrame(finish)))
  // Only then does the layout begin: all images are there, or will never be.
  if (printsItself) addEventListener('load', () => waitForLayout(STEPS))
  const paper = { controls: false, progress: false, view: 'print', pdfSeparateFragments: false }
  const deck = { ...SETTINGS, ...paper, pdfMaxPagesPerSlide: 1, plugins: [RevealMarkdown] }
  void Reveal.initialize(deck)
}
