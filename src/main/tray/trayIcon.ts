import type { TrayIcon } from '@loomwell/desktop-host'
import { PNG } from 'pngjs'
import productIconUrl from './icon.png?inline'

const SIZES = [16, 32]
const FAINT = 0.4

/** The shape of the product's icon in black, faint while dictation is off. */
export function buildTrayIcon(isDictationOn: boolean, isTemplate: boolean): TrayIcon {
  const icon = productIcon()
  const opacity = isDictationOn ? 1 : FAINT
  const images = SIZES.map((size) => ({ size, pixels: templateBitmap(icon, size, opacity) }))
  return { images, isTemplate }
}

let decoded: PNG | undefined

/** Decoded when the tray first needs it: the window must not wait for it. */
function productIcon(): PNG {
  const base64 = productIconUrl.slice(productIconUrl.indexOf(',') + 1)
  decoded ??= PNG.sync.read(Buffer.from(base64, 'base64'))
  return decoded
}

/** Every pixel takes the mean opacity of the pixels that it stands for. */
function templateBitmap(icon: PNG, size: number, opacity: number): Uint8Array {
  const pixels = new Uint8Array(size * size * 4)
  const scale = icon.width / size
  const share = opacity / scale ** 2
  for (let at = 0; at < size * size; at += 1) {
    const left = (at % size) * scale
    const top = Math.floor(at / size) * scale
    pixels[at * 4 + 3] = Math.round(sumOfAlpha(icon, left, top, scale) * share)
  }
  return pixels
}

function sumOfAlpha(icon: PNG, left: number, top: number, length: number): number {
  let sum = 0
  for (let y = top; y < top + length; y += 1) {
    for (let x = left; x < left + length; x += 1) {
      sum += icon.data[(y * icon.width + x) * 4 + 3] ?? 0
    }
  }
  return sum
}
