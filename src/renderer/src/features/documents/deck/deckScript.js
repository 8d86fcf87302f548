// Runs in the frame of a deck, behind the framework and the script that every stored page gets.
// oxlint-disable-next-line no-unused-vars
function startDeck({ SETTINGS, images, at, isPresentation }) {
  const PATIENCE_MS = 2000
  const post = (type, fields) => parent.postMessage({ type, ...fields }, '*')

  function tellState() {
    const { h = 0, v = 0 } = Reveal.getIndices()
    post('lw:slide-state', { indexh: h, indexv: v })
  }

  /** The program has the files of the workspace. Null for one that is not there. */
  const askFor = (source) =>
    new Promise((resolve) => {
      addEventListener('message', function receive(event) {
        const { type, ...answer } = event.data ?? {}
        if (event.source !== parent || type !== 'lw:image' || answer.source !== source) return
        removeEventListener('message', receive)
        resolve(answer.file && URL.createObjectURL(answer.file))
      })
      post('lw:image-request', { source })
    })
  const addresses = new Map()
  function addressOf(source) {
    if (!addresses.has(source)) addresses.set(source, askFor(source))
    return addresses.get(source)
  }

  async function show(element, name) {
    const source = images[element.getAttribute(name).slice('data:,'.length)]
    const address = (await addressOf(source)) ?? source
    const image = new Image()
    image.src = address
    // Without a picture the rest of the slide shows all the same.
    await image.decode().catch(() => {})
    element.setAttribute(name, address)
    if (name !== 'data-background-image') return
    Reveal.syncSlide(element)
    if (element.style.display !== 'none') Reveal.loadSlide(element)
  }
  const showAll = (place) =>
    Promise.all(
      ['data-background-image', 'data-src', 'src'].flatMap((name) => {
        const selector = `[${name}^="data:,"]`
        const elements = [...place.querySelectorAll(selector)]
        if (place.matches(selector)) elements.unshift(place)
        return elements.map((element) => show(element, name))
      }),
    )

  async function showFirst() {
    const patience = new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))
    await Promise.race([showAll(Reveal.getCurrentSlide()), patience])
    // The first message says that there is something to see.
    requestAnimationFrame(tellState)
    Reveal.on('slidechanged', tellState)
    await showAll(Reveal.getSlidesElement())
  }

  function leavePresentation(event) {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopImmediatePropagation()
    post('lw:exit-present')
  }
  if (isPresentation) addEventListener('keydown', leavePresentation, true)

  const deck = { ...SETTINGS, controlsTutorial: false, plugins: [RevealMarkdown] }
  void Reveal.initialize(deck).then(() => {
    if (at) Reveal.slide(at.indexh, at.indexv)
    new ResizeObserver(() => Reveal.layout()).observe(document.documentElement)
    return showFirst()
  })
}
