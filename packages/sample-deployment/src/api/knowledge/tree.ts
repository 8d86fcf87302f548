/*
 * Lists folders as nested entries and searches documents, showing people only the nodes that
 * `knowledge.access` grants them. A listing walks down from a path and calls itself for each
 * opened folder, carrying along the set of image folders. A search goes over all nodes, ranks each
 * readable document by the words of the query, and cuts a snippet from its plain text.
 */
import { z } from 'zod'
import type { Access } from '../../data/knowledge/access.ts'
import {
  companionFolder,
  isCompanion,
  isTrashed,
  nameOf,
  parentOf,
  PERSONAL,
  rootOf,
  type KnowledgeNode,
} from '../../data/knowledge/nodes.ts'
import type { Person } from '../../data/people.ts'
import { notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { flag, positiveNumber } from '../../http/schemas.ts'
import type { World } from '../../world.ts'
import { documentRecord } from './documents.ts'

const TYPES = { folder: 'directory', document: 'document', file: 'file_asset' } as const
const SNIPPET = 160

/** What people read of a document: no front matter, no tags, no signs of Markdown. */
const plainText = (content: string) =>
  content
    .replace(/^---\n[^]*?\n---\n/, '')
    .replace(/<(head|script)\b[^]*?<\/\1>|<[^>]+>/g, ' ')
    .replace(/\[\[(?:[^\]|]*\|)?([^\]]*)\]\]/g, '$1')
    .replace(/^[-\s|:]+$|^\s*(?:#+|[-*]|\d+\.)\s|[*|`]/gm, ' ')
    .replace(/\s+/g, ' ')
    .trim()

/** The first place where a word of the query stands, with a little text around it. */
function snippet(content: string, words: readonly string[]): string {
  const text = plainText(content)
  // Words that are missing from the plain text give -1 and are dropped, or they would pull the
  // start to the front.
  const found = words.map((word) => text.toLowerCase().indexOf(word)).filter((at) => at >= 0)
  // Begins 40 characters before the first match: a word at 100 gives 60. Including `text.length`
  // keeps the minimum finite when nothing was found.
  const start = Math.max(0, Math.min(...found, text.length) - SNIPPET / 4)
  // Moves back to the start of a word, so that the snippet does not open in the middle of one.
  // With no match the snippet is simply the beginning of the text.
  const wordStart = found.length > 0 ? text.lastIndexOf(' ', start) + 1 : 0
  return text.slice(wordStart, wordStart + SNIPPET)
}

/** How well a text matches: a word in the title counts more than one in the body. */
function rankOf(title: string, content: string, words: readonly string[]): number {
  // A word counts once however often it occurs, and also as part of a longer word.
  const hits = (text: string) => words.filter((word) => text.toLowerCase().includes(word)).length
  const [inTitle, inBody] = [hits(title), hits(content)]
  // All words must occur in title and body taken together. For "brand guide", a title with "brand"
  // and a body with both give 1 * 3 + 2 = 5. If one word is in neither, the rank is 0.
  return hits(`${title} ${content}`) < words.length ? 0 : inTitle * 3 + inBody
}

/** What lies where, and where a word stands. */
export function treeRoutes({ signedIn }: Routes, { data }: World) {
  const { knowledge } = data

  /** The folders that hold images of documents, looked up once for a whole listing. */
  const imageFolders = () =>
    new Set(
      knowledge.nodes.flatMap(({ kind, path }) =>
        kind === 'file' && isCompanion(path) ? parentOf(path) : [],
      ),
    )
  function entry(node: KnowledgeNode, access: Access, illustrated: ReadonlySet<string>) {
    return {
      id: node.id,
      name: nameOf(node.path),
      path: node.path,
      type: TYPES[node.kind],
      content_type: node.kind === 'document' ? 'text/markdown' : node.content_type,
      updated_at: node.updated_at,
      has_linked_images: illustrated.has(companionFolder(node.path)),
      accessSource: access.source,
      private: rootOf(node.path) === PERSONAL,
    }
  }
  type Entry = ReturnType<typeof entry> & { children?: Entry[] }
  // The default for `illustrated` is worked out in the outermost call only, since the calls below
  // pass the set on.
  function listing(
    path: string,
    user: Person,
    companyWide: boolean,
    depth: number,
    illustrated = imageFolders(),
  ): Entry[] {
    return knowledge
      .children(path, user)
      .filter((node) => isCompanion(path) || !isCompanion(node.path))
      .flatMap((node) => {
        const access = knowledge.access(node, user, companyWide)
        // A folder without access is left out together with all that lies below it.
        if (!access) return []
        const own = entry(node, access, illustrated)
        // Depth 1 gives the direct entries, depth 2 also their children. A folder that is not
        // opened has no `children` at all, while an opened empty one has an empty list.
        const open = depth > 1 && node.kind === 'folder'
        if (!open) return [own]
        const children = listing(node.path, user, companyWide, depth - 1, illustrated)
        return [{ ...own, children }]
      })
  }

  signedIn.get('/knowledge/capabilities', {}, ({ user }) => ({
    companyWideSearch: { supported: true, eligible: knowledge.mayReadCompanyWide(user) },
  }))

  const treeQuery = z.strictObject({
    path: z.string(),
    depth: positiveNumber,
    companyWide: flag.optional(),
  })
  signedIn.get('/knowledge/tree', { query: treeQuery }, ({ query, user }) => {
    const { path, depth, companyWide = false } = query
    // An empty path stands for the top level, where there is no node to check.
    if (path && knowledge.open(path, user, companyWide).node.kind !== 'folder') {
      throw notFound('There is no folder at this path')
    }
    return { path, entries: listing(path, user, companyWide, depth) }
  })

  const searchQuery = z.strictObject({
    q: z.string(),
    limit: positiveNumber,
    excludeTrash: flag.optional(),
    companyWide: flag.optional(),
  })
  signedIn.get('/knowledge/search', { query: searchQuery }, ({ query, user }) => {
    // Lower case, because the texts are lowered before comparing. Spaces at either end yield empty
    // strings, which would match every text, so they are filtered out. A blank query leaves no
    // words, and then every rank is 0 and nothing is found.
    const words = query.q.toLowerCase().split(/\s+/).filter(Boolean)
    const results = knowledge.nodes.flatMap((node) => {
      const access = knowledge.access(node, user, query.companyWide)
      if (!access || node.kind !== 'document' || (query.excludeTrash && isTrashed(node.path)))
        return []
      const { title, content } = documentRecord(node, access)
      const rank = rankOf(title, content, words)
      if (rank === 0) return []
      return [
        {
          node_id: node.id,
          document_id: node.id,
          path: node.path,
          title,
          snippet: snippet(content, words),
          updated_at: node.updated_at,
          rank,
          accessSource: access.source,
          classification: node.classification,
          classification_source_node_id: null,
        },
      ]
    })
    // Sorted before it is cut, so the limit keeps the best matches.
    return {
      search_status: 'complete',
      results: results.sort((one, other) => other.rank - one.rank).slice(0, query.limit),
    }
  })
}
