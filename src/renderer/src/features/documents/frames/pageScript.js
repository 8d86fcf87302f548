// Runs first in the frame of every stored page, before anything that its author wrote.
;(() => {
  const post = (type, fields) => parent.postMessage({ type, ...fields }, '*')

  // Such a frame has no storage, and merely asking for it fails. This one lasts as long as the frame.
  const createStorage = () => {
    const items = new Map()
    return {
      get length() {
        return items.size
      },
      key: (index) => [...items.keys()][index] ?? null,
      getItem: (key) => items.get(String(key)) ?? null,
      setItem: (key, value) => void items.set(String(key), String(value)),
      removeItem: (key) => void items.delete(String(key)),
      clear: () => items.clear(),
    }
  }
  for (const name of ['localStorage', 'sessionStorage'])
    Object.defineProperty(window, name, { value: createStorage(), configurable: true })

  // A link that led the frame away would leave people without the document.
  function guardLink(event) {
    const link = event.target.closest?.('a[href]')
    const address = link?.getAttribute('href').trim() ?? '#'
    if (/^https?:/i.test(address)) link.target = '_blank'
    else if (!address.startsWith('#')) event.preventDefault()
  }
  addEventListener('click', guardLink, true)

  // Images of the workspace: the frame fails to load them, and the program sends their files.
  const isOurs = (source) =>
    Boolean(source) && !/^\s*(?:(?!loomwell-image:)[a-z][a-z0-9+.-]*:|\/\/|#)/i.test(source)
  /** Elements that wait for a file, by what their authors wrote. */
  const waiting = new Map()
  /** Null for what is not there. */
  const addresses = new Map()

  function show(image, source) {
    const address = addresses.get(source)
    if (image.getAttribute('src') !== source) return
    if (!address) return image.dispatchEvent(new Event('error'))
    image.dataset.lwSrc = source
    image.src = address
  }
  function askForFile(event) {
    const image = event.target
    const source = image.tagName === 'IMG' && event.isTrusted && image.getAttribute('src')
    if (!isOurs(source) || addresses.get(source) === null) return
    // The page has not lost the image yet.
    event.stopImmediatePropagation()
    if (addresses.has(source)) return show(image, source)
    if (!waiting.has(source)) post('lw:image-request', { source })
    waiting.set(source, [...(waiting.get(source) ?? []), image])
  }
  addEventListener('error', askForFile, true)

  function takeFile({ source, file }) {
    addresses.set(source, file && URL.createObjectURL(file))
    for (const image of waiting.get(source) ?? []) show(image, source)
    waiting.delete(source)
  }

  // The page is shown once it looks as it should, or else without what is slow. Nobody waits for pictures of the web.
  const PATIENCE_MS = 2000
  let isReady = false
  function tellReady() {
    // What can never be laid out says nothing from here on.
    if (!isReady && document.documentElement.offsetHeight >= 0) post('lw:ready')
    isReady = true
  }
  const isMissing = (image) =>
    image.loading !== 'lazy' && isOurs(image.getAttribute('src')) && !image.naturalWidth
  const isStyled = () =>
    document.readyState === 'complete' ||
    [...document.querySelectorAll('link[rel~="stylesheet"]')].every(({ sheet }) => sheet)
  function tellIfReady() {
    if (document.readyState === 'loading' || !isStyled()) return
    const waitsForImage = [...document.images].some(
      (image) => isMissing(image) && addresses.get(image.getAttribute('src')) !== null,
    )
    if (!waitsForImage) tellReady()
  }
  const lookSoon = () => setTimeout(tellIfReady)
  addEventListener('DOMContentLoaded', lookSoon)
  addEventListener('load', lookSoon)
  // The load of an image does not reach the window.
  for (const type of ['load', 'error']) document.addEventListener(type, lookSoon, true)
  setTimeout(tellReady, PATIENCE_MS)

  // Whoever comes back finds the page where they left it, also when it grows while it is drawn.
  const [SCROLL_MS, RETRY_MS, MAX_TRIES] = [150, 120, 6]
  let scrollTimer = 0
  let retryTimer = 0
  function tellScroll() {
    clearTimeout(scrollTimer)
    scrollTimer = setTimeout(() => post('lw:scroll', { x: scrollX, y: scrollY }), SCROLL_MS)
  }
  function scrollBack(x, y, tries = 1) {
    scrollTo(x, y)
    const isThere = Math.abs(scrollX - x) <= 1 && Math.abs(scrollY - y) <= 1
    if (!isThere && tries < MAX_TRIES)
      retryTimer = setTimeout(() => scrollBack(x, y, tries + 1), RETRY_MS)
  }
  addEventListener('scroll', tellScroll, { passive: true })
  for (const type of ['wheel', 'pointerdown', 'keydown'])
    addEventListener(type, () => clearTimeout(retryTimer), { capture: true, passive: true })

  // Keys that nothing here has taken belong to the program: those of its palette and history, and Escape from
  // whoever only reads.
  function passKeyOn(event) {
    const { key, keyCode, code, ctrlKey, metaKey, shiftKey, altKey } = event
    if (event.defaultPrevented || event.isComposing) return
    const isOfHistory = /^Arrow(Left|Right)$/.test(key) && !ctrlKey && !metaKey && !shiftKey
    if (altKey) return isOfHistory && post('lw:key', { key, altKey })
    // As `shortcutLetter` in `kit/lib`, which a page of its own can't have.
    const letter = keyCode ? String.fromCharCode(keyCode) : code.replace(/^Key/, '')
    const isOfPalette = letter === 'K' ? ctrlKey || metaKey : letter === 'P' && ctrlKey && shiftKey
    if (isOfPalette) event.preventDefault()
    else if (key !== 'Escape' || document.activeElement !== document.body) return
    post('lw:key', { key, keyCode, code, ctrlKey, metaKey, shiftKey })
  }
  addEventListener('keydown', passKeyOn)

  addEventListener('message', (event) => {
    if (event.source !== parent) return
    const { type, ...fields } = event.data ?? {}
    if (type === 'lw:image') takeFile(fields)
    if (type === 'lw:restore-scroll') scrollBack(Number(fields.x) || 0, Number(fields.y) || 0)
  })
})()
