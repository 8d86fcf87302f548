import type { LoomwellBridge } from '@shared/bridge'
import { localValues } from '@renderer/kit/lib/storedValues'

const SCALES = { s: 1, m: 1.125, l: 1.25 } as const

export type FontSize = keyof typeof SCALES

const isFontSize = (value: string | null): value is FontSize =>
  value !== null && Object.hasOwn(SCALES, value)

export function getStoredFontSize(): FontSize {
  const stored = localValues.readText('loomwell.fontSize')
  return isFontSize(stored) ? stored : 's'
}

/** Returns whether the next windows will know it. */
export function storeFontSize(size: FontSize): boolean {
  localValues.writeText('loomwell.fontSize', size)
  return getStoredFontSize() === size
}

/** How much larger than usual people want the text of every page, by the settings of their browser. */
const browserScale = () =>
  Math.max(1, Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / 16 || 1)

/** The program scales its window; a browser page scales itself. */
export function applyFontSize(size: FontSize, app?: Pick<LoomwellBridge['app'], 'setTextScale'>) {
  const scale = app ? SCALES[size] : SCALES[size] * browserScale()
  const { style } = document.documentElement
  // The height of the window, "100vh", grows along.
  style.setProperty('--page-zoom', String(scale))
  if (app) app.setTextScale(scale)
  else style.zoom = String(scale)
}
