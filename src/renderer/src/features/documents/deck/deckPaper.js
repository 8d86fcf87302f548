// Lays a deck out for the printer, and says so by the title of its page.
// oxlint-disable-next-line no-unused-vars
function startDeckPaper({ SETTINGS, title, printsItself }) {
  const LIMIT_MS = 10_000
  let isReady = false

  function tellReady() {
    if (isReady) return
    isReady = true
    // What was laid out last is drawn by then.
    requestAnimationFrame(() => requestAnimationFrame(finish))
  }
  function finish() {
    const style = document.createElement('style')
    // In whole points, as the browser cuts paper, and a little more: at a smaller page's edge a line would stay white.
    style.textContent = '@page { size: 749.2pt 546.2pt; margin: 0 }'
    document.head.append(style)
    document.title = title
    if (printsItself) print()
  }

  setTimeout(tellReady, LIMIT_MS)
  Reveal.on('pdf-ready', tellReady)
  const paper = { controls: false, progress: false, view: 'print', pdfSeparateFragments: false }
  const deck = { ...SETTINGS, ...paper, pdfMaxPagesPerSlide: 1, plugins: [RevealMarkdown] }
  Reveal.initialize(deck).catch(tellReady)
}
