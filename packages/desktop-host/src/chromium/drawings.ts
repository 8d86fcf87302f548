import { withPatience } from '../patience'
import { createQueue } from '../queue'
import type { Browser } from './browser'
import { createHiddenPage } from './hiddenPage'
import { openStranger } from './strangers'

/** No server answers here. A site of its own has a process of its own, so that nothing else waits for it. */
const ADDRESS = 'http://drawings.localhost/'

export interface Picture {
  type: string
  bytes: Buffer
}

const SVG = 'image/svg+xml'

const LIMIT_MS = 4_000

/** In pixels. What is quick as a stamp may take for ever on a whole page, and any text can show it there. */
const LARGEST_SIDE = 1_600
/** Windows draw in tiles. Of a line with a million dashes, only what is cut to one is drawn, and takes for ever. */
const TILE = 400

/** Returns the address of the drawing as it looks once everything in it has faded in. */
function addressOf(svg: Buffer): string {
  const styled = svg
    .toString('latin1')
    .replace(/<\/svg>\s*$/, '<style>*{animation-delay:-9s!important}</style>$&')
  return `data:${SVG};base64,${Buffer.from(styled, 'latin1').toString('base64')}`
}

/**
 * Draws an SVG as windows will get it: within another one, where nothing moves, and where it has the same size wherever
 * it is shown. So they draw nothing that was not tried here. Returns the outer one, still empty. The page's own process
 * draws: the one that does so for all windows would keep them all waiting.
 */
const scriptFor = (address: string) => `(async () => {
  const image = Object.assign(new Image(), { src: '${address}' })
  document.body.style.width = '${LARGEST_SIDE}px'
  document.body.replaceChildren(image)
  await image.decode()
  const { width, height } = image.getBoundingClientRect()
  const size = 'width="' + width + '" height="' + height + '"'
  // A drawing without a size of its own fills its place.
  const ownSize = Math.abs(width - image.naturalWidth) < 1 ? size : ''
  const enclose = (address) =>
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ' + width + ' ' + height + '" ' + ownSize + '>' +
    '<image ' + size + ' href="' + address + '"/></svg>'
  image.src = 'data:${SVG};base64,' + btoa(enclose(image.src))
  await image.decode()
  const scale = ${LARGEST_SIDE} / Math.max(width, height)
  const sides = [width, height].map((side) => Math.ceil(side * scale) || 1)
  const tile = new OffscreenCanvas(${TILE}, ${TILE}).getContext('2d', { willReadFrequently: true })
  for (const scheme of ['light', 'dark']) {
    image.style.colorScheme = scheme
    // The browser takes note of it only now.
    image.getBoundingClientRect()
    for (let x = 0; x < sides[0]; x += ${TILE}) {
      for (let y = 0; y < sides[1]; y += ${TILE}) tile.drawImage(image, -x, -y, ...sides)
    }
  }
  tile.getImageData(0, 0, 1, 1)
  return enclose('')
})()`

/**
 * Most logos: so few plain shapes need no trial. Anything else can stand for more than it takes to write it, even the
 * line around a shape that is large enough. A thousand gradients, one above the other, would take seconds.
 */
function isPlain(svg: Buffer): boolean {
  const text = svg.toString('latin1')
  return text.length < 20_000 && text.split('<').length < 100 && !NOT_PLAIN.test(text)
}
const NOT_PLAIN =
  /stroke|opacity|filter|style|<(?!\?xml|\/?(svg|g|path|rect|circle|ellipse|line|poly(gon|line)|title|defs|(linear|radial)Gradient|stop)[\s/>])/i

/** Returns the picture as a window can show it, or null if none can. Only an SVG is tried. */
export type TryPicture = (picture: Picture) => Promise<Picture | null>

/**
 * Keeps from windows what would keep them busy for ever. A few lines of an SVG can name shapes without number, be it
 * only in a dark window or after a minute. So an unseen page draws it first, and is closed when that takes too long.
 */
export function createDrawingTrial(browser: Browser): TryPicture {
  const page = createHiddenPage(browser, (opened) => openStranger(opened, ADDRESS))
  const inTurn = createQueue(() => {
    // Whoever waits is told.
  })

  async function draw({ bytes }: Picture): Promise<Picture | null> {
    const opened = await page.get()
    const address = addressOf(bytes)
    const drawn = opened
      .send('Runtime.evaluate', {
        expression: scriptFor(address),
        awaitPromise: true,
        returnByValue: true,
      })
      .then(({ exceptionDetails, result }) => {
        if (exceptionDetails) return null
        const enclosed = String(result.value).replace('href=""', `href="${address}"`)
        return { type: SVG, bytes: Buffer.from(enclosed) }
      })
    const ask = () => opened.send('Target.getTargetInfo')
    return withPatience(drawn, LIMIT_MS, ask, 'It takes too long.').catch(() => {
      page.close()
      return null
    })
  }

  return async (picture) =>
    // Of several types in one header the browser takes the last.
    !/svg/i.test(picture.type) || isPlain(picture.bytes)
      ? picture
      : new Promise((resolve) => inTurn(() => draw(picture).then(resolve, () => resolve(null))))
}
