import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { describe, expect, test } from 'vitest'
import { meaningOf } from './meaning'
import { parseMarkdown } from './parseMarkdown'
import { readMarkdown } from './readMarkdown'
import { EDIT_KINDS, editAtRandom, randomNumbers } from './testing/randomEdits'
import { open, schema } from './testing/schema'
import { writeMarkdown } from './writeMarkdown'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))
const SAMPLES = at('../../../../../../../packages/sample-deployment/src/seed/documents')

const texts = [
  at('testing/unusual.txt'),
  ...readdirSync(SAMPLES, { recursive: true, encoding: 'utf8' })
    .filter((name) => name.endsWith('.md'))
    .map((name) => join(SAMPLES, name)),
].flatMap((file) => {
  const text = readFileSync(file, 'utf8')
  return [text, text.replace(/\n/g, '\r\n')]
})

/** What may stand at the end of a piece, and defines something for the others or only looks as if it did. */
const DEFINITIONS = [
  'See [plan], [the plan][], ![plan][], [x][Plan], [box], [no], [two\nlines] and [^1].\n',
  '[plan]: https://a.example\n"Its title\nin two lines"\n',
  '[plan]: https://b.example\n"No title\nat all" it seems\n',
  '[box]: https://a.example\n2. no list\n',
  '[a]: b\n[two\nlines]:\nhttps://a.example\n    no code\n',
  'Words\n[no]: https://a.example\n',
  '```\n[no]: https://a.example\n```\n',
  '> [quoted]: https://a.example\nlazy\n',
  '- [listed]: https://a.example\n\n  more\n',
  '[above]: https://a.example\n\t[indented]: https://a.example\n> See [indented]\n',
  '[^no note]: https://a.example\n\nSee [^no note] and [].\n\n[\u00A0]: https://a.example\n',
  '\uFEFFFrom another file\n',
  '[^1]: A note\nin two lines\n\n    - and a list\n\nSee [quoted], [listed] and [a].\n',
]
/** Only offsets are kept. */
const withoutLines = (key: string, value: unknown) =>
  key === 'line' || key === 'column' ? undefined : value

describe('a document', () => {
  test('that nobody touched stays the same to the last byte', () => {
    expect(texts.length).toBeGreaterThan(20)
    for (const text of texts) {
      const { reading, document } = open(text)
      expect(writeMarkdown(reading, document)).toBe(text)
      // After undo the nodes are equal, but no longer the same ones.
      expect(writeMarkdown(reading, open(text).document)).toBe(text)
    }
  })

  test('that is long is read in pieces as it would be at once', () => {
    const text = [...DEFINITIONS, ...texts].join('\n')
    const read = (pieceSize: number) =>
      parseMarkdown(text, { pieceSize }).blocks.map((block) => JSON.stringify(block, withoutLines))
    const atOnce = read(Infinity)
    for (const pieceSize of [1, 40, 1000]) expect(read(pieceSize)).toEqual(atOnce)
  })

  test('keeps the cell beside a wiki link with a label', () => {
    const [table] = readMarkdown('| a | b |\n|---|---|\n| [[x|y]] | c |', schema).blocks
    const row = table?.node.lastChild
    expect([row?.firstChild?.textContent, row?.lastChild?.textContent]).toEqual(['[[x|y]]', 'c'])
  })

  test('gets a typed word, and no other change', () => {
    const random = randomNumbers(1)
    for (const text of texts) {
      const { reading, document } = open(text)
      for (let round = 0; round < 3; round += 1) {
        const edited = editAtRandom(document, 'word', random)
        if (!edited) continue
        const written = writeMarkdown(reading, edited)
        const without = [' zebra', 'zebra ', 'zebra'].map((word) => written.replace(word, ''))
        expect(without).toContain(text)
      }
    }
  })

  test('reads back as the editor showed it, whatever was done', () => {
    const random = randomNumbers(2)
    const documents = texts.map(open)
    for (let round = 0; round < 150; round += 1) {
      const { reading, document } = documents[round % documents.length] ?? open('')
      const kind = EDIT_KINDS[Math.floor(random() * EDIT_KINDS.length)] ?? 'word'
      const edited = editAtRandom(document, kind, random)
      if (!edited) continue
      const written = readMarkdown(writeMarkdown(reading, edited), schema)
      expect(meaningOf(written.blocks.map(({ node }) => node))).toBe(meaningOf(edited.children))
    }
  })
})
