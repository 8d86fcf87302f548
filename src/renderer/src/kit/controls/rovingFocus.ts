type Axis = 'horizontal' | 'vertical' | 'both'

const ARROWS: Record<string, { axis: Axis; step: 1 | -1 }> = {
  ArrowRight: { axis: 'horizontal', step: 1 },
  ArrowDown: { axis: 'vertical', step: 1 },
  ArrowLeft: { axis: 'horizontal', step: -1 },
  ArrowUp: { axis: 'vertical', step: -1 },
}

/**
 * The item that a key leads to from `current`, in a row or list whose ends meet; undefined for keys
 * that do not move. Pass only the items that can be reached.
 */
export function itemReachedBy<Item>(
  key: string,
  items: readonly Item[],
  current: Item,
  axis: Axis,
): Item | undefined {
  if (key === 'Home') return items[0]
  if (key === 'End') return items.at(-1)
  const arrow = ARROWS[key]
  if (!arrow || (axis !== 'both' && arrow.axis !== axis)) return undefined
  const index = items.indexOf(current)
  if (index === -1) return arrow.step === 1 ? items[0] : items.at(-1)
  return items[(index + arrow.step + items.length) % items.length]
}
