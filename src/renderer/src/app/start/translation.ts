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
 * fails to remove them, and changes them where nobody sees it. So each comes back as soon as React needs it, and is
 * translated anew.
 */
export function guardTranslatedTexts(page: Document): void {
  const translations = new WeakMap<Node, Element>()
  const settledAt = new WeakMap<Node, number>()

  function bringBack(text: Node | null) {
    if (text && !text.parentNode) translations.get(text)?.replaceWith(text)
  }

  const observer = new MutationObserver((records) => {
    let added: Node | undefined
    for (const { target, addedNodes, removedNodes } of records) {
      if (target instanceof Text) {
        settledAt.set(target, performance.now() + TRANSLATION_MS)
        bringBack(target)
      }
      for (added of addedNodes) {
        if (!(added instanceof HTMLElement)) continue
        if (added.matches(EXACT)) keepExact(added)
        added.querySelectorAll<HTMLElement>(EXACT).forEach(keepExact)
      }
      const [text] = removedNodes
      if (!(text instanceof Text && added instanceof HTMLFontElement)) continue
      translations.set(text, added)
      observer.observe(text, { characterData: true })
      // What has been translated is the text before, or the beginning of an answer.
      if (performance.now() < (settledAt.get(text) ?? 0)) bringBack(text)
    }
  })
  observer.observe(page, { childList: true, characterData: true, subtree: true })

  const { insertBefore, removeChild } = Node.prototype
  Node.prototype.insertBefore = function <Added extends Node>(added: Added, next: Node | null) {
    bringBack(next)
    // Some browsers move more than texts. A page in disorder is better than none.
    return insertBefore.call(this, added, next?.parentNode === this ? next : null) as Added
  }
  Node.prototype.removeChild = function <Removed extends Node>(removed: Removed) {
    bringBack(removed)
    return removed.parentNode === this ? (removeChild.call(this, removed) as Removed) : removed
  }
}
