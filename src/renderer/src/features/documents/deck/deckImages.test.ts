/*
 * Checks that finding and replacing the images of a deck agree, and that both stay fast on broken
 * input.
 */
import { expect, it } from 'vitest'
import { imageSourcesIn, replaceImages } from './deckImages'

it('finds the images of a deck wherever they may stand, and changes nothing else', () => {
  const deck = `<!-- .slide: data-background-image = 'a.png' class="lw-cover" -->
![An image](b.png "Title") ![](<Lamp 2/c.png>) [no image](d.png)
<IMG alt="" data-src="e.png" title='x'><img src='a.png'>
![](gone.png)`
  // Backgrounds come first, then elements, then Markdown; `a.png` stands twice but counts once, at
  // its first place.
  expect(imageSourcesIn(deck)).toEqual(['a.png', 'e.png', 'b.png', 'Lamp 2/c.png', 'gone.png'])
  // The fifth character from the end is the letter before `.png`, so `Lamp 2/c.png` becomes
  // `data:c`.
  const address = (source: string) => (source === 'gone.png' ? undefined : `data:${source.at(-5)}`)
  expect(replaceImages(deck, address))
    .toBe(`<!-- .slide: data-background-image = 'data:a' class="lw-cover" -->
![An image](data:b "Title") ![](data:c) [no image](d.png)
<IMG alt="" data-src="data:e" title='x'><img src='data:a'>
![](gone.png)`)
})

it.each(['![', '<img ', '![](<'])('reads a deck with thousands of %j without a pause', (begun) => {
  expect(imageSourcesIn(`${begun.repeat(200_000)} ![](a.png)`)).toContain('a.png')
})
