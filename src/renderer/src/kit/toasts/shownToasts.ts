import type { Toast, ToastVariant } from './toastStore'

/** More would cover the page and its dialogs. The last row then counts the rest. */
const ROWS = 4

const WEIGHTS: Record<ToastVariant, number> = { error: 2, loading: 1, success: 0, info: 0 }

/** The newest one, and beside it what failed or still runs before what is done. They keep their order. */
export function shownToasts(toasts: readonly Toast[]): readonly Toast[] {
  if (toasts.length <= ROWS) return toasts
  const newest = toasts.slice(-1)
  const others = toasts
    .slice(0, -1)
    .toReversed()
    .toSorted((one, other) => WEIGHTS[other.variant] - WEIGHTS[one.variant])
  const shown = new Set([...newest, ...others.slice(0, ROWS - 2)])
  return toasts.filter((toast) => shown.has(toast))
}
