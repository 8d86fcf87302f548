import type { TrayIcon } from '@loomwell/desktop-host'
import { PNG } from 'pngjs'
import productIconUrl from './icon.png?inline'

const SIZES = [16, 32]
const FAINT = 0.4
const BLACK = [0, 0, 0] as const
const GREY = [140, 140, 140] as const

/**
 * The product's icon. As a template it is black, for systems that draw it in the colours of their bar, and faint while
 * dictation is off. Elsewhere the panel may be light or dark, and either would vanish: it has its colour, or is grey.
 */
export function buildTrayIcon(isDictationOn: boolean, isTemplate: boolean): TrayIcon {
  const icon = productIcon()
  const opacity = isTemplate && !isDictationOn ? FAINT : 1
  const colour = isTemplate ? BLACK : isDictationOn ? null : GREY
  const images = SIZES.map((size) => ({ size, pixels: shrink(icon, size, opacity, colour) }))
  return { images, isTemplate }
}

let decoded: PNG | undefined

/** Decoded when the tray first needs it: the window must not wait for it. */
function productIcon(): PNG {
  const base64 = productIconUrl.slice(productIconUrl.indexOf(',') + 1)
  decoded ??= PNG.sync.read(Buffer.from(base64, 'base64'))
  return decoded
}

/** Keeps the icon's own colours if no other one is given. */
function shrink(
  icon: PNG,
  size: number,
  opacity: number,
  colour: readonly number[] | null,
): Uint8Array {
  const pixels = new Uint8Array(size * size * 4)
  const scale = icon.width / size
  for (let at = 0; at < size * size; at += 1) {
    const [red, green, blue, alpha] = meanOf(
      icon,
      (at % size) * scale,
      Math.floor(at / size) * scale,
      scale,
    )
    pixels.set(colour ?? [red, green, blue], at * 4)
    pixels[at * 4 + 3] = Math.round(alpha * opacity)
  }
  return pixels
}

/** The mean colour of a square, in which what can't be seen has no say, and its mean opacity. */
function meanOf({ data, width }: PNG, left: number, top: number, length: number) {
  let [red, green, blue, alphas] = [0, 0, 0, 0]
  for (let y = top; y < top + length; y += 1) {
    for (let x = left; x < left + length; x += 1) {
      const at = (y * width + x) * 4
      const alpha = data[at + 3] ?? 0
      red += (data[at] ?? 0) * alpha
      green += (data[at + 1] ?? 0) * alpha
      blue += (data[at + 2] ?? 0) * alpha
      alphas += alpha
    }
  }
  const share = 1 / (alphas || 1)
  return [red * share, green * share, blue * share, alphas / length ** 2] as const
}
