import { plainLetters } from '../lib/plainLetters'

const CLOSED_MENU =
  ':is([aria-haspopup="menu"], [data-opens-actions])[aria-expanded="false"]:not(:disabled)'

/** The arrow keys open the menu of any button that has one. Returns a function that ends this. */
export function openMenusByArrowKeys(page: Document): () => void {
  function onKeyDown(event: KeyboardEvent) {
    const isArrow = event.key === 'ArrowDown' || event.key === 'ArrowUp'
    if (!isArrow || event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey) return
    if (!(event.target instanceof HTMLElement) || !event.target.matches(CLOSED_MENU)) return
    event.preventDefault()
    event.target.click()
  }
  page.addEventListener('keydown', onKeyDown)
  return () => page.removeEventListener('keydown', onKeyDown)
}

/** The next item whose text begins with the typed letter, from the current one on and around. */
export function itemStartingWith<Item extends { textContent: string | null }>(
  letter: string,
  items: readonly Item[],
  current: Item | undefined,
): Item | undefined {
  const next = current ? items.indexOf(current) + 1 : 0
  const wanted = plainLetters(letter)
  return [...items.slice(next), ...items.slice(0, next)].find((item) =>
    plainLetters(item.textContent?.trim() ?? '').startsWith(wanted),
  )
}
