import { createHash } from 'node:crypto'
import { withPatience } from '../patience'
import { createQueue } from '../queue'
import type { Browser } from './browser'
import { createHiddenPage } from './hiddenPage'

const LIMIT_MS = 3_000
/** Only then is the same drawing tried again. A busy machine may have held it up, and people try again soon. */
const REFUSED_MS = 30_000

/** In pixels. What is quick as a stamp may take for ever on a whole page, and any text can show it there. */
const LARGEST_SIDE = 1_600
/** Windows draw in tiles. Of a line with a million dashes, only what is cut to one is drawn, and takes for ever. */
const TILE = 400

/** Drawn by the page's own process: the one that draws for all windows would keep them all waiting. */
const scriptFor = (svg: Uint8Array) => `(async () => {
  const image = new Image()
  image.src = 'data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}'
  await image.decode()
  const scale = ${LARGEST_SIDE} / Math.max(image.naturalWidth, image.naturalHeight)
  const size = [image.naturalWidth, image.naturalHeight].map((side) => Math.ceil(side * scale) || 1)
  const tile = new OffscreenCanvas(${TILE}, ${TILE}).getContext('2d', { willReadFrequently: true })
  for (let x = 0; x < size[0]; x += ${TILE}) {
    for (let y = 0; y < size[1]; y += ${TILE}) tile.drawImage(image, -x, -y, ...size)
  }
  tile.getImageData(0, 0, 1, 1)
})()`

/**
 * Most logos: so few plain shapes need no trial. Anything else can stand for more than it takes to write it, even the
 * line around a shape that is large enough. A thousand gradients, one above the other, would take seconds.
 */
function isPlain(svg: Uint8Array): boolean {
  const text = Buffer.from(svg).toString('latin1')
  return text.length < 20_000 && text.split('<').length < 100 && !NOT_PLAIN.test(text)
}
const NOT_PLAIN =
  /stroke|opacity|filter|style|<(?!\?xml|\/?(svg|g|path|rect|circle|ellipse|line|poly(gon|line)|title|defs|(linear|radial)Gradient|stop)[\s/>])/i

/** Whether a picture can be shown. Only an SVG is tried. */
export type CanBeDrawn = (picture: { type: string; bytes: Uint8Array }) => Promise<boolean>

export interface DrawingTrial {
  canBeDrawn: CanBeDrawn
  /**
   * A window got stuck. A drawing may do that long after its trial, and the logo of a deployment would do it again with
   * each start. Nobody can tell which one it was, so none comes back in this run of the program.
   */
  refuseShown(): void
}

/**
 * Says whether an SVG can be drawn in a short time. A few lines of one can name shapes without number, and would
 * keep the window busy for ever that shows them. So an unseen page tries first, and is closed when it takes too long.
 */
export function createDrawingTrial(browser: Browser): DrawingTrial {
  // It stays at the empty address, in a process of its own: another address would start one more.
  const page = createHiddenPage(browser, () => Promise.resolve())
  /** By their digests. The logo of a deployment stands in every window, a letter may name one picture many times. */
  const refused = new Set<string>()
  const shown = new Set<string>()
  const inTurn = createQueue(() => {
    // Whoever waits is told.
  })

  function refuse(digest: string) {
    refused.add(digest)
    setTimeout(() => refused.delete(digest), REFUSED_MS).unref()
  }

  async function draw(svg: Uint8Array): Promise<boolean> {
    const digest = createHash('sha256').update(svg).digest('hex')
    if (refused.has(digest)) return false
    const opened = await page.get()
    const drawn = opened
      .send('Runtime.evaluate', { expression: scriptFor(svg), awaitPromise: true })
      .then(
        ({ exceptionDetails }) => {
          if (!exceptionDetails) shown.add(digest)
          return !exceptionDetails
        },
        () => false,
      )
    const ask = () => opened.send('Target.getTargetInfo')
    return withPatience(drawn, LIMIT_MS, ask, 'It takes too long.').catch(() => {
      page.close()
      refuse(digest)
      return false
    })
  }

  return {
    canBeDrawn: async ({ type, bytes }) =>
      // Of several types in one header the browser takes the last.
      !/svg/i.test(type) ||
      isPlain(bytes) ||
      new Promise((resolve) => inTurn(() => draw(bytes).then(resolve, () => resolve(false)))),
    refuseShown: () => shown.forEach((digest) => refused.add(digest)),
  }
}
