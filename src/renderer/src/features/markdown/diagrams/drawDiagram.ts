import type { Mermaid } from 'mermaid'

let renderer: Promise<Mermaid> | undefined

/** Loads with the first diagram: it is larger than the rest of the interface. */
async function loadRenderer(): Promise<Mermaid> {
  const { createMermaid } = await import('mermaid')
  // Labels are measured in the typeface that they are drawn in.
  await document.fonts.ready
  const mermaid = createMermaid()
  mermaid.initialize({
    securityLevel: 'strict',
    theme: 'base',
    fontFamily: getComputedStyle(document.body).fontFamily,
    themeVariables: { fontSize: '13px' },
    suppressErrorRendering: true,
  })
  return mermaid
}

/** Draws a diagram as SVG text. Every id within begins with the given one. */
export async function drawDiagram(source: string, id: string): Promise<string> {
  renderer ??= loadRenderer()
  // What could not be loaded now may be there for the next diagram.
  renderer.catch(() => (renderer = undefined))
  const { svg } = await (await renderer).render(id, source)
  // As an image it would keep its words from everybody who has them read aloud.
  return svg.replace(' role="img"', ' role="graphics-document document"')
}
