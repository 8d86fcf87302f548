import { Extension } from '@tiptap/core'
import type { Mark, Node } from '@tiptap/pm/model'
import { Plugin, type Transaction } from '@tiptap/pm/state'
import { isTakenIn } from './isTakenIn'
import { bareAddressesIn } from './markdown/bareAddresses'

/**
 * An address is a link by itself, as in Markdown, also while it is typed or corrected. So it is stored as it
 * stands there, and leads where it says.
 */
export const LinkAddresses = Extension.create({
  name: 'linkAddresses',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, _before, { tr }) {
        const changes = transactions.filter((each) => !isTakenIn(each)).flatMap(changesIn)
        if (changes.length === 0) return null
        const known = new Set(changes.flatMap(({ old, from, to }) => ownAddresses(old, from, to)))
        const words = new Map(
          changes.flatMap(({ newFrom, newTo }) => wordsAt(tr.doc, newFrom, newTo)),
        )
        for (const [place, word] of words) linkWord(tr, place, word, known)
        return tr.docChanged ? tr : null
      },
    }),
  ],
})

interface Change {
  old: Node
  from: number
  to: number
  /** Where the new text stands in the end. */
  newFrom: number
  newTo: number
}

function changesIn({ mapping, docs }: Transaction): Change[] {
  const changes: Change[] = []
  for (const [at, old] of docs.entries()) {
    const later = mapping.slice(at + 1)
    mapping.maps[at]?.forEach((from, to, newFrom, newTo) =>
      changes.push({ old, from, to, newFrom: later.map(newFrom, -1), newTo: later.map(newTo) }),
    )
  }
  return changes
}

const linkOf = ({ marks }: Node): Mark | undefined => marks.find(({ type }) => type.name === 'link')

/** Whether Markdown makes this very link of the text alone. */
const isOwn = (href: string, text: string) =>
  bareAddressesIn(text).some((each) => each.href === href && each.end - each.start === text.length)

/** The links around a place whose text is their address. */
function ownAddresses(doc: Node, from: number, to: number): string[] {
  const texts = new Map<Mark, string>()
  doc.nodesBetween(Math.max(from - 1, 0), Math.min(to + 1, doc.content.size), (node) => {
    const link = linkOf(node)
    if (link) texts.set(link, (texts.get(link) ?? '') + (node.text ?? ''))
  })
  return [...texts].flatMap(([{ attrs }, text]) =>
    !attrs.title && isOwn(attrs.href, text) ? [attrs.href] : [],
  )
}

/** The words that a stretch touches, by their places. */
function wordsAt(doc: Node, from: number, to: number): [number, string][] {
  const words: [number, string][] = []
  doc.nodesBetween(Math.max(from - 1, 0), Math.min(to + 1, doc.content.size), (node, position) => {
    if (!node.isTextblock || node.type.spec.code) return
    const text = node.textBetween(0, node.content.size, '\n', '\n')
    for (const { index, 0: word } of text.matchAll(/\S+/g)) {
      const start = position + 1 + index
      if (start <= to && start + word.length >= from) words.push([start, word])
    }
  })
  return words
}

function linkWord(change: Transaction, start: number, word: string, known: ReadonlySet<string>) {
  const { doc } = change
  const { link, code } = doc.type.schema.marks
  const end = start + word.length
  if (!link || (code && doc.rangeHasMark(start, end, code))) return
  const there: string[] = []
  let isAuthors = false
  doc.nodesBetween(start, end, (node, position) => {
    const mark = node.isText && linkOf(node)
    if (!mark) return
    const [from, to] = [Math.max(position, start), Math.min(position + node.nodeSize, end)]
    const { href, title } = mark.attrs
    there.push(`${from - start} ${to - start} ${href}`)
    isAuthors ||= title || !(known.has(href) || isOwn(href, doc.textBetween(from, to)))
  })
  const wanted = bareAddressesIn(word)
  const isThere =
    wanted.map((each) => `${each.start} ${each.end} ${each.href}`).join() === there.join()
  if (isAuthors || isThere) return
  change.removeMark(start, end, link)
  for (const each of wanted) {
    change.addMark(start + each.start, start + each.end, link.create({ href: each.href }))
  }
}
