/**
 * Paints one frame of a glowing ball onto a square canvas: an opaque ground first, then three
 * blobs of light blended over it. The noise steers the place, size and brightness of each blob, so
 * a caller keeps one noise function and passes a growing time to get smooth motion. Nothing is
 * remembered between frames here.
 */
const GROUND = ['#3a8f7a', '#1f6f5c'] as const

/** Its colour, where it is in the noise, and its radius as a share of the picture. */
const BLOBS = [
  { color: '104, 190, 164', seed: 0.3, radius: 0.46 },
  { color: '72, 160, 168', seed: 2.7, radius: 0.4 },
  { color: '150, 206, 160', seed: 5.1, radius: 0.36 },
] as const

export interface GlowFrame {
  /** Moves the blobs. */
  time: number
  /** How much they answer to a voice, from 0 to 1. */
  voice: number
  /** How strong they are. */
  strength: number
}

export type Noise = (at: number) => number

/** Values between -1 and 1 that change smoothly along a line. */
export function createNoise(random = Math.random): Noise {
  const lattice = Float32Array.from({ length: 256 }, () => random() * 2 - 1)
  // The double remainder wraps negative indexes too: -1 becomes 255. The noise therefore repeats
  // every 256 units.
  const valueAt = (index: number) => lattice[((index % 256) + 256) % 256] ?? 0
  return (at) => {
    const left = Math.floor(at)
    const part = at - left
    // Eases between neighbours with a slope of zero at both ends, so there is no kink at whole
    // numbers; a part of 0.25 gives a share of about 0.16.
    const share = part * part * (3 - 2 * part)
    return valueAt(left) * (1 - share) + valueAt(left + 1) * share
  }
}

const clamped = (value: number) => Math.min(1, Math.max(0, value))

/** Draws a ball of light that breathes, and swells with a voice. */
export function drawGlow(
  context: CanvasRenderingContext2D,
  size: number,
  noise: Noise,
  frame: GlowFrame,
) {
  const middle = size / 2
  const ground = context.createRadialGradient(middle, middle, 0, middle, middle, middle)
  ground.addColorStop(0, GROUND[0])
  ground.addColorStop(1, GROUND[1])
  // The last frame left the mode on 'screen'; without this reset the ground would brighten the old
  // picture instead of covering it.
  context.globalCompositeOperation = 'source-over'
  context.fillStyle = ground
  context.fillRect(0, 0, size, size)
  context.globalCompositeOperation = 'screen'
  for (const blob of BLOBS) drawBlob(context, size, noise, { ...frame, ...blob })
}

function drawBlob(
  context: CanvasRenderingContext2D,
  size: number,
  noise: Noise,
  { time, voice, strength, color, seed, ...blob }: GlowFrame & (typeof BLOBS)[number],
) {
  // The weights add up to 1, so a centre stays within 0.4 of the size from the middle on each
  // axis.
  const wander = (at: number, of: number) =>
    0.7 * noise(0.6 * at + 37 * of) + 0.3 * noise(1.3 * at + 53 * of)
  const x = size / 2 + 0.4 * size * wander(time, seed)
  const y = size / 2 + 0.4 * size * wander(time + 17, 1.3 * seed)
  const radius = size * blob.radius * (1 + 0.07 * noise(0.8 * time + 113 * seed))
  const breath = clamped(
    (noise(0.9 * time + 71 * seed) + 0.4 * noise(2.1 * time + 89 * seed)) * 0.7 + 0.5,
  )
  // The noise here doesn't depend on time: each blob keeps its own sensitivity, between 0.6 and
  // 1.4 times the voice.
  const loudness = voice * (0.6 + (0.8 * (noise(97 * seed) + 1)) / 2)
  const light = (opacity: number) => `rgba(${color}, ${clamped(opacity * strength)})`

  // From 1.2 radii at no breath to 2.1 with breath and loudness at 1.
  const reach = radius * (1.2 + breath * (0.3 + loudness * 0.6))
  const halo = context.createRadialGradient(x, y, 0.4 * radius, x, y, reach)
  halo.addColorStop(0, light(0.1 + 0.14 * breath + 0.24 * loudness))
  halo.addColorStop(1, light(0))
  fillCircle(context, x, y, reach, halo)

  const [litX, litY] = [x - 0.3 * radius, y - 0.3 * radius]
  const body = context.createRadialGradient(litX, litY, 0, x, y, radius)
  body.addColorStop(0, `rgba(244, 252, 249, ${clamped((0.6 + 0.35 * voice) * strength)})`)
  body.addColorStop(0.35, light(0.55))
  body.addColorStop(0.8, light(0.3))
  body.addColorStop(1, light(0))
  fillCircle(context, x, y, radius, body)
}

function fillCircle(
  context: CanvasRenderingContext2D,
  x: number,
  y: number,
  radius: number,
  fill: CanvasGradient,
) {
  context.fillStyle = fill
  context.beginPath()
  context.arc(x, y, radius, 0, 2 * Math.PI)
  context.fill()
}
