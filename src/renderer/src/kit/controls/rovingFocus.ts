type Axis = 'horizontal' | 'vertical' | 'both'

const ARROWS: Record<string, { axis: Axis; step: 1 | -1 }> = {
  ArrowRight: { axis: 'horizontal', step: 1 },
  ArrowDown: { axis: 'vertical', step: 1 },
  ArrowLeft: { axis: 'horizontal', step: -1 },
  ArrowUp: { axis: 'vertical', step: -1 },
}

type PressedKey = Pick<KeyboardEvent, 'key' | 'altKey' | 'ctrlKey' | 'metaKey'>

/**
 * The item that a key leads to from `current`, in a row or list whose ends meet; undefined for keys
 * that do not move: with another one held, they are the browser's, as Alt+Left goes back. Pass only the items that can
 * be reached.
 */
export function itemReachedBy<Item>(
  { key, altKey, ctrlKey, metaKey }: PressedKey,
  items: readonly Item[],
  current: Item,
  axis: Axis,
): Item | undefined {
  if (altKey || ctrlKey || metaKey) return undefined
  if (key === 'Home') return items[0]
  if (key === 'End') return items.at(-1)
  const arrow = ARROWS[key]
  if (!arrow || (axis !== 'both' && arrow.axis !== axis)) return undefined
  const index = items.indexOf(current)
  if (index === -1) return arrow.step === 1 ? items[0] : items.at(-1)
  return items[(index + arrow.step + items.length) % items.length]
}
