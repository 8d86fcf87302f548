// Runs in the frame of every stored page: whoever uses the keyboard goes on where they were when the page is loaded anew.
;(() => {
  const REACHED_BY_KEYS =
    'a[href], button, input, select, textarea, [contenteditable], [tabindex], summary'
  const TOLD_AFTER_MS = 100
  const textOf = (element) => element.value ?? element.textContent
  const indentOf = (element) => textOf(element).search(/\S|$/)
  const nameOf = (element) =>
    [element.tagName, element.id, element.name, element.dataset.id, textOf(element).trim()].join()

  /** Nobody may come to an element that only looks the same. */
  const allLike = (name) =>
    [...document.querySelectorAll(REACHED_BY_KEYS)].filter((each) => nameOf(each) === name)

  /** The letters before both ends of what is selected. */
  function selectionIn(element) {
    if (element.selectionStart !== undefined) return [element.selectionStart, element.selectionEnd]
    const selection = getSelection()
    if (!element.isContentEditable || !selection.rangeCount) return []
    const selected = selection.getRangeAt(0)
    const before = document.createRange()
    before.selectNodeContents(element)
    before.setEnd(selected.startContainer, selected.startOffset)
    const start = String(before).length
    return [start, start + String(selected).length]
  }

  function placeBehind(element, letters) {
    const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
    for (let left = letters; texts.nextNode(); left -= texts.currentNode.length)
      if (left <= texts.currentNode.length) return [texts.currentNode, left]
    return [element, element.childNodes.length]
  }

  function select(element, [start, end]) {
    if (typeof start !== 'number') return
    if (!element.isContentEditable) return element.setSelectionRange(start, end)
    getSelection().setBaseAndExtent(...placeBehind(element, start), ...placeBehind(element, end))
  }

  let timer = 0
  let isTold = false
  function tell(place) {
    clearTimeout(timer)
    if (place || isTold) parent.postMessage({ type: 'lw:focus', place }, '*')
    isTold = place !== null
  }
  function tellPlace() {
    const element = document.activeElement
    if (!document.hasFocus() || !element?.matches(REACHED_BY_KEYS)) return tell(null)
    const name = nameOf(element)
    const all = allLike(name)
    const selection = selectionIn(element).map((letters) => letters && letters - indentOf(element))
    tell({ name, index: all.indexOf(element), count: all.length, selection })
  }
  function tellSoon() {
    clearTimeout(timer)
    timer = setTimeout(tellPlace, TOLD_AFTER_MS)
  }
  // The next load may take over at any moment.
  addEventListener('focusin', tellPlace, true)
  for (const type of ['focusout', 'input']) addEventListener(type, tellSoon, true)
  document.addEventListener('selectionchange', tellSoon)
  addEventListener('blur', () => tell(null))

  addEventListener('message', ({ source, data }) => {
    if (source !== parent || data?.type !== 'lw:take-focus') return
    const { name, index, count, selection } = data.place
    const all = allLike(name)
    const element = all[index]
    if (!element || all.length !== count) return
    element.focus({ preventScroll: true })
    select(
      element,
      selection.map((letters) => letters && letters + indentOf(element)),
    )
  })
})()
