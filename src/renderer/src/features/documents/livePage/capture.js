// Runs first in the frame of a page that people may edit, and tells the program what they change in the part
// that is marked `data-sync-root`.
;(() => {
  const post = (type, fields) => parent.postMessage({ type, ...fields }, '*')

  /** How long a change may come after what somebody did, such as a dropped card that glides to its place. */
  const AFTERMATH_MS = 5000
  const [TYPING_MS, CHANGE_MS, RELEASE_MS] = [750, 300, 80]
  /** What is typed there is secret, or a question to the page. */
  const UNKEPT = /^(?:password|search|file|hidden|submit|reset|button|image)$/

  /** Copied from an answer of an agent. */
  const REFERENCE = /^loomwell-image:\s*[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i

  /** What grammar checkers and other extensions of the browser write into pages. */
  const FOREIGN_ELEMENT = /^(?:grammarly-|lt-(?:highlighter|toolbar)$)/
  const FOREIGN_ATTRIBUTES = [
    'data-gramm',
    'data-gramm_editor',
    'data-gramm_id',
    'data-gr-ext-installed',
    'data-new-gr-c-s-check-loaded',
    'data-lt-tmp-id',
    'data-lt-installed',
    'data-ms-editor',
    'bis_skin_checked',
  ]

  let root = null
  /** Whether the page itself says where to check spelling. Grammar checkers turn that of the browser off. */
  let setsSpellcheck = false
  let before = ''
  let posted = ''
  let isReportPlanned = false
  let isReported = false
  let isWaiting = false
  let isPressed = false
  let isHandling = false
  let actedAt = -Infinity
  let loadedAt = Infinity
  let timer = 0

  /** Elements that changed while nobody did anything: how often, and what stayed the same. */
  const ownChanges = new Map()
  /** Elements that changed while the page handled what somebody did. */
  const touched = new WeakSet()
  const withoutNumbers = (element) => element.outerHTML.replace(/\d+/g, '')

  /** A clock, a countdown or a bar: again and again it changes by itself, and only in its numbers. */
  function isClock(element) {
    const { count, rest } = ownChanges.get(element) ?? { count: 0 }
    return count > 1 && !touched.has(element) && rest === withoutNumbers(element)
  }

  function noteTouch(element) {
    for (let each = element; each; each = each.parentElement) touched.add(each)
  }

  function noteOwnChange(element) {
    const rest = withoutNumbers(element)
    const known = ownChanges.get(element)
    ownChanges.set(element, { rest, count: known?.rest === rest ? known.count + 1 : 1 })
  }

  const copyOf = (element, copy) =>
    element === root
      ? copy
      : copyOf(element.parentElement, copy).children[
          Array.prototype.indexOf.call(element.parentElement.children, element)
        ]

  function leaveOutForeign(copy) {
    for (const element of copy.querySelectorAll(':not(:defined)'))
      if (FOREIGN_ELEMENT.test(element.localName)) element.remove()
    const having = (name) => [copy, ...copy.querySelectorAll(`[${name}]`)]
    for (const name of FOREIGN_ATTRIBUTES)
      for (const element of having(name))
        // With "false", pages ask the checkers to stay away.
        if (element.getAttribute(name) !== 'false') element.removeAttribute(name)
    if (setsSpellcheck) return
    for (const element of having('spellcheck')) element.removeAttribute('spellcheck')
  }

  const inert = document.implementation.createHTMLDocument('')

  /** The root as it would have to be written to look like this again. */
  function read() {
    const copy = inert.importNode(root, true)
    const each = (selector, change) => {
      const copies = copy.querySelectorAll(selector)
      root.querySelectorAll(selector).forEach((element, index) => change(element, copies[index]))
    }
    each('input', (input, copied) => {
      if (/^(?:checkbox|radio)$/.test(input.type)) copied.toggleAttribute('checked', input.checked)
      else if (!UNKEPT.test(input.type) && input.value !== input.defaultValue)
        copied.setAttribute('value', input.value)
    })
    each('textarea', (area, copied) => {
      if (area.value !== area.defaultValue) copied.textContent = area.value
    })
    each('select', (select, copied) => {
      const options = [...select.options]
      const first = select.multiple || select.size > 1 ? -1 : 0
      const isDefault = options.some((option) => option.defaultSelected)
        ? options.every((option) => option.selected === option.defaultSelected)
        : select.selectedIndex === first
      if (isDefault) return
      options.forEach((option, index) => {
        copied.options[index].toggleAttribute('selected', option.selected)
      })
    })
    // Their files are stored elsewhere; the page may have given an element another image since.
    each('img[data-lw-src]', (image, copied) => {
      if (image.src.startsWith('blob:')) copied.setAttribute('src', image.dataset.lwSrc)
      delete copied.dataset.lwSrc
    })
    // Written out, they lose their first line end.
    each('pre, textarea, listing', (element, copied) => {
      if (copied.textContent.startsWith('\n')) copied.prepend('\n')
    })
    for (const element of ownChanges.keys()) {
      if (!root.contains(element)) ownChanges.delete(element)
      else if (isClock(element)) copyOf(element, copy).dataset.lwOwn = ''
    }
    leaveOutForeign(copy)
    return copy.outerHTML
  }

  /** A letter comes as a change and as an event; reading a large root twice for it would be felt. */
  function reportSoon(delay) {
    if (!isReportPlanned) queueMicrotask(() => report(delay))
    isReportPlanned = true
  }

  /** Tells the newest state, and has it stored once nothing more comes; what the page adds by itself delays nothing. */
  function report(delay) {
    isReportPlanned = false
    const html = read()
    if (html === (posted || before)) return
    if (!isReported) post('lw:before', { html: before })
    isReported = true
    isWaiting = true
    posted = html
    post('lw:dirty', { html })
    if (isHandling || !timer) commitAfter(delay)
  }

  function commit() {
    clearTimeout(timer)
    timer = 0
    if (!isWaiting || isPressed) return
    isWaiting = false
    // Also when it is the same as before: what was told since has been taken back.
    post('lw:commit', { html: read() })
  }

  function commitAfter(delay) {
    clearTimeout(timer)
    timer = isPressed ? 0 : setTimeout(commit, delay)
  }

  const isField = (element) =>
    root?.contains(element) &&
    (element.isContentEditable || /^(?:INPUT|TEXTAREA)$/.test(element.tagName))
  /** Where somebody may be in the middle of a word. A ticked box keeps the focus, and is done with. */
  const isWrittenIn = (element) => isField(element) && !/^(?:checkbox|radio)$/.test(element.type)

  /** Somebody does something. As long as nothing is reported, whatever the page has drawn so far is its own. */
  function act({ type, isTrusted }) {
    if (!isTrusted) return
    actedAt = performance.now()
    if (root && !isReported && !/^(?:input|change|click)$/.test(type)) before = read()
    isHandling = true
    // Changes are told before the next task begins; a clock may still tick before this one.
    setTimeout(() => (isHandling = false))
  }
  const ACTS =
    'pointerdown pointerup keydown beforeinput input change click dragstart dragend drop paste cut'
  for (const type of ACTS.split(' ')) addEventListener(type, act, true)

  /** A page must not be replaced under anybody's hands. */
  let wasEditing = false
  function tellEditing(isEditing) {
    if (isEditing !== wasEditing) post('lw:editing', { isEditing })
    wasEditing = isEditing
  }

  const press = (isDown) => () => {
    isPressed = isDown
    tellEditing(isDown || isWrittenIn(document.activeElement))
    if (isDown) commitAfter(0)
    else if (isWaiting) commitAfter(RELEASE_MS)
  }
  for (const type of ['pointerdown', 'dragstart']) addEventListener(type, press(true), true)
  for (const type of ['pointerup', 'dragend', 'drop', 'blur'])
    addEventListener(type, press(false), true)
  // A drag takes the pointer away; only its end counts.
  addEventListener(
    'pointercancel',
    (event) => event.pointerType !== 'mouse' && press(false)(),
    true,
  )

  function onChanges(records) {
    const elements = new Set(
      records.map(({ target }) => (target.nodeType === 1 ? target : target.parentElement)),
    )
    const now = performance.now()
    if (!isHandling && !isPressed && now - actedAt > AFTERMATH_MS) {
      if (now - loadedAt < 1000) return
      return elements.forEach(noteOwnChange)
    }
    const theirs = [...elements].filter((element) => !isClock(element))
    if (theirs.length === 0) return
    if (isHandling) theirs.forEach(noteTouch)
    reportSoon(isField(document.activeElement) ? TYPING_MS : CHANGE_MS)
  }

  let canEdit = false
  addEventListener('message', ({ source, data }) => {
    if (source === parent && data?.type === 'lw:right') canEdit = data.canEdit
  })

  /** Images become files of the document, whether or not the page has a part to edit. */
  function takeImages(event) {
    const { clipboardData } = event
    if (!canEdit || !clipboardData) return
    const text = clipboardData.getData('text/plain').trim()
    if (REFERENCE.test(text)) {
      event.preventDefault()
      return post('lw:paste-ref', { ref: text })
    }
    // Whoever copies words or cells gets a picture of them, too.
    if (text && clipboardData.getData('text/html')) return
    const images = [...clipboardData.files].filter(({ type }) => type.startsWith('image/'))
    if (images.length > 0) event.preventDefault()
    for (const image of images)
      image.arrayBuffer().then(
        (bytes) =>
          post('lw:paste-image', { name: image.name || 'pasted-image', mime: image.type, bytes }),
        (failure) => console.debug('[lw-live] pasted image not read', failure),
      )
  }
  addEventListener('paste', takeImages, true)

  function start() {
    post('lw:start')
    root = document.querySelector('[data-sync-root]')
    if (!root) return post('lw:not-capturable')
    setsSpellcheck = /spellcheck/i.test(document.documentElement.outerHTML)
    before = read()
    new MutationObserver(onChanges).observe(root, {
      subtree: true,
      childList: true,
      attributes: true,
      characterData: true,
    })
    const onTyped = ({ target, isTrusted }) => {
      if (!isTrusted || !root.contains(target)) return
      noteTouch(target)
      reportSoon(TYPING_MS)
    }
    for (const type of ['input', 'change']) addEventListener(type, onTyped, true)
    addEventListener('focusout', ({ target }) => isField(target) && commit(), true)
    addEventListener('focusin', ({ target }) => tellEditing(isPressed || isWrittenIn(target)))
    addEventListener('focusout', ({ relatedTarget }) =>
      tellEditing(isPressed || isWrittenIn(relatedTarget)),
    )
    addEventListener('load', () => (loadedAt = performance.now()))
  }
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', start)
  else start()
})()
