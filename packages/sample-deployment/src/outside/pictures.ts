/*
 * Draws a small landscape as SVG for the size and name in the path. Nothing is stored or random,
 * so the same address gives the same picture each time.
 */
import type { Hono } from 'hono'
import type { Env } from '../http/routes.ts'

/** Photographs of a picture agency: a hill, a sun, and another colour for each name. */
export function pictureRoutes(app: Hono<Env>) {
  app.get('/pictures/:size/:name', (context) => {
    // A part that is missing takes its default: "640" becomes 640 by 200.
    const [width = 300, height = 200] = context.req.param('size').split('x').map(Number)
    // Adds up the character codes, so a name keeps its colour: "ab" gives 97 + 98 = 195. The
    // remainder by 360 below brings larger sums back onto the colour circle.
    const hue = [...context.req.param('name')].reduce(
      (sum, letter) => sum + letter.charCodeAt(0),
      0,
    )
    // The drawing keeps its 300 by 200 coordinates; "slice" fills other proportions by cropping
    // instead of stretching.
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 300 200" preserveAspectRatio="xMidYMid slice">
      <rect width="300" height="200" fill="hsl(${hue % 360} 45% 82%)"/>
      <circle cx="210" cy="70" r="26" fill="hsl(${(hue + 40) % 360} 80% 92%)"/>
      <path d="M0 150 Q80 90 160 140 T300 120 V200 H0Z" fill="hsl(${(hue + 20) % 360} 35% 45%)"/>
    </svg>`
    return context.body(svg, 200, { 'content-type': 'image/svg+xml' })
  })
}
