import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { describe, expect, test } from 'vitest'
import { meaningOf } from './meaning'
import { type Block, readMarkdown } from './readMarkdown'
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
    const text = texts.join('\n\n').replaceAll(']:', ']')
    const blocksOf = (markdown: string) => readMarkdown(markdown, schema).blocks
    const describe = ({ node, source, gap }: Block) => [node.toJSON(), source, gap]
    // Only a text without definitions is read in pieces.
    const atOnce = blocksOf(`${text}\n\n[other]: other`).slice(0, -1)
    expect(blocksOf(text).map(describe)).toEqual(atOnce.map(describe))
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
