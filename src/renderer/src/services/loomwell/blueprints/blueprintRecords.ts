/*
 * Checks what a blueprint repository answers and shapes it into pages and details. The small
 * checks are composed into larger ones, and the types are derived from them, so changing a check
 * changes its type too. A page tolerates odd rows, whereas a detail is refused whole for a single
 * bad skill or file.
 */
import {
  anything,
  type Checked,
  flag,
  having,
  listOf,
  nullable,
  number,
  oneOf,
  text,
  where,
  wholeNumber,
} from '@shared/json/checks'
import { textOf } from '@shared/json/records'
import { admit, InvalidAnswerError } from '../invalidAnswer'
import type { PackageVersion } from './blueprintStatus'
import { areFilesApart, isSkillPackage } from './packageLayout'

/**
 * Looks at the trimmed text but lets the value through with its spaces.
 */
export const filled = where(text, (value) => value.trim() !== '')
const count = wholeNumber()
/**
 * Takes lower-case hex digits alone; the same digest in capitals is refused.
 */
export const isDigest = where(text, (value) => /^[0-9a-f]{64}$/.test(value))

// What the repository offers

const isCategory = having({ slug: filled, name: filled })
type BlueprintCategory = Checked<typeof isCategory>

const summary = {
  slug: filled,
  title: filled,
  category: isCategory,
  blueprint_generation: filled,
  package_sha256: isDigest,
  counts: having({ skills: count, documents: count, images: count }),
}
/**
 * Accepts a value of any type, since `described` puts an empty text in place of one that is no
 * text. An odd description therefore doesn't cost a blueprint its place.
 */
const description = { description: anything }
const isItem = having(summary, description)
const isSkill = having({ package_path: filled, name: filled }, description)
/** Thousands of folders in each other would bring down the page that shows them. */
const isPath = where(filled, (path) => path.length <= 1024)
const isFile = having({
  path: isPath,
  kind: oneOf(['text', 'image']),
  content_type: filled,
  size_bytes: count,
  sha256: isDigest,
})
const isReadme = having({ path: filled, markdown: text, truncated: flag })

interface Described {
  /** Empty where nobody has written one. */
  description: string
}
export type BlueprintItem = Omit<Checked<typeof isItem>, 'description'> & Described
type BlueprintSkill = Omit<Checked<typeof isSkill>, 'description'> & Described
export type BlueprintFile = Checked<typeof isFile>

const described = <Row extends { description?: unknown }>(row: Row) => ({
  ...row,
  description: textOf(row.description) ?? '',
})

export interface BlueprintPage {
  categories: BlueprintCategory[]
  items: BlueprintItem[]
  /** Null on the last page. */
  next_cursor: string | null
}

const isListedCategory = having({ slug: filled, name: filled }, { display_order: count })
/**
 * Rows are let through unchecked here, because a strict list would refuse the whole page for one
 * bad row. parsePage sifts them afterwards.
 */
const isPage = having(
  {
    protocol_version: number,
    capabilities: listOf(text),
    categories: listOf(anything),
    items: listOf(anything),
  },
  { next_cursor: nullable(text) },
)

const MALFORMED_PAGE = 'Malformed Blueprint catalogue response.'

/**
 * An odd blueprint is left out. Nothing is installed by what the list says of it: details and files are read and
 * checked for themselves.
 */
export function parsePage(answer: unknown, version: PackageVersion): BlueprintPage {
  // Sorting makes the order of the capabilities irrelevant, but exactly these two must be there: a
  // third refuses the page. For version 2 the joined text has to be
  // `canonical_package_v2,catalogue_v2`.
  const isOfVersion = where(
    isPage,
    ({ protocol_version, capabilities }) =>
      protocol_version === version &&
      capabilities.toSorted().join() === `canonical_package_v${version},catalogue_v${version}`,
  )
  const { categories, items, next_cursor = null } = admit(answer, isOfVersion, MALFORMED_PAGE)
  const readable = items.filter(isItem)
  // Where none can be read, nobody should believe that there is none.
  if (readable.length === 0 && items.length > 0) throw new InvalidAnswerError(MALFORMED_PAGE)
  // Unreadable categories drop out without an error even if none is left, unlike the items above.
  return {
    categories: categories.filter(isListedCategory),
    items: readable.map(described),
    next_cursor,
  }
}

export interface BlueprintDetail extends BlueprintItem {
  skills: BlueprintSkill[]
  /** Their contents come in the same order. */
  files: BlueprintFile[]
  readme_preview: Checked<typeof isReadme> | null
}

const isDetail = having(
  { ...summary, package_size_bytes: count, skills: listOf(isSkill), files: listOf(isFile) },
  { ...description, readme_preview: nullable(isReadme) },
)

/**
 * Checks the shape first, as the two checks across the whole package rely on well-formed files and
 * skills. The second applies to version 2 alone.
 */
export function parseDetail(answer: unknown, version: PackageVersion): BlueprintDetail {
  const detail = admit(answer, isDetail, 'Malformed Blueprint detail response.')
  if (!areFilesApart(detail.files)) throw new InvalidAnswerError('Malformed Blueprint file tree.')
  if (version === 2 && !isSkillPackage(detail)) {
    throw new InvalidAnswerError('Malformed v2 Blueprint skill package.')
  }
  const { skills, readme_preview = null } = detail
  // `files` comes through the spread untouched and so keeps the order of the answer, by which
  // contents are matched to files.
  return { ...described(detail), skills: skills.map(described), readme_preview }
}
