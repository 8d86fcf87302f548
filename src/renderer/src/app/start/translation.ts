/** Longer than a browser takes to have a text translated. */
const TRANSLATION_MS = 2000

/** What people copy as it stands. */
const EXACT = 'pre, code'

/** Editors have said so themselves, and would draw anew whatever is changed there. */
function keepExact(element: HTMLElement) {
  if (element.translate) element.translate = false
}

/**
 * A browser that translates the page puts elements of its own in the place of texts. React still holds those texts: it
 * fails to remove them, and changes them where nobody sees it. So each comes back as soon as the program needs it, and
 * is translated anew.
 */
export function guardTranslatedTexts(page: Document): void {
  const standIns = new WeakMap<Node, Element>()
  const changes = new WeakMap<Node, number>()

  function bringBack(text: Node | null) {
    const standIn = text && standIns.get(text)
    if (!standIn) return
    standIns.delete(text)
    if (!text.parentNode) standIn.replaceWith(text)
  }

  const observer = new MutationObserver((records) => {
    let newest: Node | undefined
    for (const { type, target, addedNodes, removedNodes } of records) {
      if (type === 'characterData') {
        changes.set(target, performance.now())
        bringBack(target)
      }
      for (const node of addedNodes) {
        newest = node
        if (!(node instanceof HTMLElement)) continue
        if (node.matches(EXACT)) keepExact(node)
        node.querySelectorAll<HTMLElement>(EXACT).forEach(keepExact)
      }
      const [text] = removedNodes
      if (!(text instanceof Text) || text.parentNode) continue
      if (!(newest instanceof HTMLFontElement)) continue
      standIns.set(text, newest)
      observer.observe(text, { characterData: true })
      // It is still being written: only its beginning has been translated.
      if (performance.now() - (changes.get(text) ?? -Infinity) < TRANSLATION_MS) bringBack(text)
    }
  })
  observer.observe(page, { childList: true, characterData: true, subtree: true })

  const { insertBefore, removeChild } = Node.prototype
  Node.prototype.insertBefore = function <Added extends Node>(added: Added, next: Node | null) {
    bringBack(added)
    bringBack(next)
    // Some browsers move more than texts. A page in disorder is better than none.
    return insertBefore.call(this, added, next?.parentNode === this ? next : null) as Added
  }
  Node.prototype.removeChild = function <Removed extends Node>(removed: Removed) {
    bringBack(removed)
    return removed.parentNode === this ? (removeChild.call(this, removed) as Removed) : removed
  }
}
