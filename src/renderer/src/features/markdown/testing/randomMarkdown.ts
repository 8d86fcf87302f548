/** Texts full of what Markdown, the dialect and authors' HTML can do to each other. */
export function randomMarkdown(seed: number, { isWellFormed = false } = {}) {
  // The seed alone decides everything: the same seed with the same order of calls gives the same
  // text. `text` and `cut` draw from this one state, so a call of either changes what later calls
  // return.
  let state = seed
  const random = (): number => {
    // `| 0` wraps the sum to 32 bits, so the state stays a whole number however often this runs.
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    // `>>> 0` drops the sign and the divisor is 2^32, so the result is at least 0 and below 1.
    // `upTo` and `pick` need that to stay in range.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
  // From 1 to `most`, both included: a draw of 0.99 with 4 gives 1 + 3 = 4. It is not 0, so `some`
  // makes at least one part.
  const upTo = (most: number): number => 1 + Math.floor(random() * most)
  const pick = <T>(all: readonly [T, ...T[]]): T => all[Math.floor(random() * all.length)] ?? all[0]
  const some = (most: number, make: () => string, separator = ''): string =>
    Array.from({ length: upTo(most) }, make).join(separator)

  const line = (): string => some(8, () => pick(WORDS), ' ')
  const list = (depth: number): string => {
    const mark = pick(['- ', '1. ', '* '])
    // What belongs to an item must stand as far in as its text: two blanks below "- ", three below
    // "1. ".
    const indent = ' '.repeat(mark.length)
    const more = (): string => {
      // With the `m` flag `^` matches at the start of each line, so the whole inner list moves in.
      // `depth` ends the recursion: `list(2)` holds at most two levels below its own.
      if (depth > 0 && random() < 0.3) return `\n${list(depth - 1).replace(/^/gm, indent)}`
      return random() < 0.15 ? `\n\n${indent}${line()}` : ''
    }
    return some(4, () => mark + line() + more(), random() < 0.25 ? '\n\n' : '\n')
  }
  // A bar inside a word, as in one of the wiki links, would begin another column.
  const cell = (text: string): string => text.replaceAll('|', '')
  // `pick` gives each place the same chance, so an entry that is repeated comes up more often.
  const blocks: [() => string, ...(() => string)[]] = [
    line,
    line,
    line,
    () => `${'#'.repeat(upTo(4))} ${line()}`,
    () => some(3, line, '\n'),
    () => list(2),
    () => list(2),
    () => `- [ ] ${line()}\n- [x] ${line()}`,
    () => `> ${some(3, line, '\n> ')}`,
    () => '---',
    () => `${line()}\n---`,
    () => `Sources:\n\n${line()}`,
    () => '## Sources',
    () => `## Sources\n[1] One — https://a.example\n${line()}\n\n${line()}`,
    () => `\`\`\`${pick(['ts', '', 'mermaid', 'sources'])}\n${some(5, line, '\n\n')}\n\`\`\``,
    () => `    ${line()}`,
    () =>
      `| a | b |\n|:--|---|\n${some(4, () => `| ${cell(line())} | ${cell(pick(WORDS))} |`, '\n')}`,
    () => `<details>\n<summary>More</summary>\n\n${line()}\n\n${list(1)}\n\n</details>`,
    () => '<statrow><stat label="Open">3</stat><stat label="Done">4</stat></statrow>',
    () => '<script>alert(1)</script>',
    () => '[ref]: https://late.example "Late"',
    () => '[^n]: The note.',
    () => '[gone]: <https://z.example>',
  ]
  const separator = (): string => (isWellFormed ? '\n\n' : pick(['\n\n', '\n\n', '\r\n\r\n', '\n']))
  if (!isWellFormed) {
    blocks.push(
      () => `<div align="center">\n\n${line()}`,
      () => '</div>',
      () => '<statrow>\n<stat label="Open">3</stat>\n\n<stat label="Done">4</stat>\n</statrow>',
      () => '<note who="A">\nhello\n</note>',
      () => '<note who="B">there</note>',
      () => '<!-- hidden\n\nstill -->',
      () => '<b>never closed',
    )
  }
  return {
    text: (): string => {
      const front = random() < 0.1 ? '---\ntitle: x\n---\n' : ''
      const end = random() < 0.2 ? SOURCES : ''
      return front + some(12, () => pick(blocks)(), separator()) + end
    },
    /** The text in pieces of any size. */
    cut: (text: string): string[] => {
      const pieces: string[] = []
      for (let at = 0; at < text.length;) {
        // The limit is drawn before the size, which mixes very short pieces with long ones.
        // `slice` stops at the end of the text, so the joined pieces give the text again.
        const size = upTo(pick([3, 12, 60]))
        pieces.push(text.slice(at, at + size))
        at += size
      }
      return pieces
    },
  }
}

const SOURCES =
  '\n\n---\n**Sources:**\n[1] One — https://a.example\n[2] Two: [[workspace/A.md]]\nmore'

/**
 * `[ref]`, `[gone]` and `[^n]` have their definitions among the blocks, so a text may hold either
 * without the other.
 */
const WORDS: [string, ...string[]] = [
  'plan',
  'price',
  'Ines',
  'step -- two',
  'a--b',
  '**bold**',
  '*so*',
  '_it_',
  '`co de`',
  '[1]',
  '[2, 3]',
  '[cite:a1b2c3d4e5]',
  '[cite:a1b2c3d4e5,b1b2c3d4e5]',
  '[[workspace/A (b.md|A]]',
  '[[~/x]]',
  '[site](https://a.example/x)',
  '[late][ref]',
  '[ref]',
  '[gone]',
  'https://b.example/y_z.',
  'www.c.example',
  'x@y.example',
  '<span style="color:red">red</span>',
  '&amp;',
  '\\*',
  '~~old~~',
  'List<String>',
  '[bad](javascript:alert(1))',
  '![pic](loomwell-image:abc)',
  '3 < 4',
  'end.',
  '[^n]',
  '<br>',
  '[Doc](#loomwell-wiki:a "loomwell:cite:v1:a1b2c3d4e5") [Web](<https://d.example> "loomwell:cite:v1:b1b2c3d4e5")',
]
