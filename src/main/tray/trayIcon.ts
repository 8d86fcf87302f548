import type { TrayIcon } from '@loomwell/desktop-host'
import { decode } from 'fast-png'
import productIcon from './icon.png?inline'

const SIZES = [16, 32]
const FAINT = 0.4

const source = decode(Buffer.from(productIcon.slice(productIcon.indexOf(',') + 1), 'base64'))

/** The shape of the product's icon in black, faint while dictation is off. */
export const buildTrayIcon = (isDictationOn: boolean, isTemplate: boolean): TrayIcon => ({
  images: SIZES.map((size) => ({ size, pixels: templateBitmap(size, isDictationOn ? 1 : FAINT) })),
  isTemplate,
})

/** Every pixel takes the mean opacity of the pixels that it stands for. */
function templateBitmap(size: number, opacity: number): Uint8Array {
  const pixels = new Uint8Array(size * size * 4)
  const scale = source.width / size
  const share = opacity / scale ** 2
  for (let at = 0; at < size * size; at += 1) {
    const left = (at % size) * scale
    const top = Math.floor(at / size) * scale
    pixels[at * 4 + 3] = Math.round(sumOfAlpha(left, top, scale) * share)
  }
  return pixels
}

function sumOfAlpha(left: number, top: number, length: number): number {
  let sum = 0
  for (let y = top; y < top + length; y += 1) {
    for (let x = left; x < left + length; x += 1) {
      sum += source.data[(y * source.width + x) * 4 + 3] ?? 0
    }
  }
  return sum
}
