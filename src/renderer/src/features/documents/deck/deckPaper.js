// Lays a deck out for the printer, and says so by the title of its page.
// oxlint-disable-next-line no-unused-vars
function startDeckPaper({ SETTINGS, title, printsItself }) {
  /** Some ten seconds. On a busy machine they last longer, and so does the layout. */
  const LIMIT_FRAMES = 600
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

  function waitForLayout(frames) {
    if (isReady) return
    if (frames > 0) requestAnimationFrame(() => waitForLayout(frames - 1))
    else parent.postMessage({ type: 'lw:print-failed' }, '*')
  }

  // What was laid out last is drawn two frames later.
  Reveal.on('pdf-ready', () => requestAnimationFrame(() => requestAnimationFrame(finish)))
  // Only then does the layout begin: all images are there, or will never be.
  if (printsItself) addEventListener('load', () => waitForLayout(LIMIT_FRAMES))
  const paper = { controls: false, progress: false, view: 'print', pdfSeparateFragments: false }
  const deck = { ...SETTINGS, ...paper, pdfMaxPagesPerSlide: 1, plugins: [RevealMarkdown] }
  void Reveal.initialize(deck)
}
