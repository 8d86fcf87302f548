import { nullable, oneOf, text, where, type Check } from '@shared/json/checks'
import { isRecord } from '@shared/json/records'
import { utf8Length } from '@shared/text/utf8'

const MAX_DEPTH = 16
export const MAX_PATH_LENGTH = 8192

const NIL_UUID = '00000000-0000-0000-0000-000000000000'

/** Parts of the store that no agent may ask to change. */
const RESERVED_ROOTS: readonly string[] = ['users', 'raw', '.agents']

const matching = (pattern: RegExp): Check<string> => where(text, (value) => pattern.test(value))

export const isDigest = matching(/^[0-9a-f]{64}$/)
export const isPrefixedDigest = matching(/^sha256:[0-9a-f]{64}$/)
export const isPlainUuid = matching(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/)
export const isIdentifier = where(isPlainUuid, (value) => value !== NIL_UUID)

export const isLevel = oneOf(['public', 'internal', 'confidential'])
export const isClassification = nullable(isLevel)
export type Classification = 'public' | 'internal' | 'confidential' | null

const isPlainSegment = (segment: string) =>
  segment !== '' && segment !== '.' && segment !== '..' && segment.trim() === segment

/** A path that an agent may ask to change; reviews measure its length differently. */
const knowledgePath = (lengthOf: (path: string) => number): Check<string> =>
  where(text, (path) => {
    const segments = path.split('/')
    return (
      segments.every(isPlainSegment) &&
      !RESERVED_ROOTS.includes(segments[0]?.toLowerCase() ?? '') &&
      lengthOf(path) <= MAX_PATH_LENGTH
    )
  })

export const isReviewPath = knowledgePath(({ length }) => length)
export const isTrashPath = knowledgePath(utf8Length)

/** Whether a value reads the same for everybody: whole numbers, few levels, no hidden members, sound paths. */
export function isReviewJson(value: unknown, depth = 0): boolean {
  if (depth > MAX_DEPTH) return false
  if (typeof value === 'number') return Number.isSafeInteger(value)
  if (Array.isArray(value)) return value.every((element) => isReviewJson(element, depth + 1))
  if (!isRecord(value)) return value === null || ['string', 'boolean'].includes(typeof value)
  return Object.entries(value).every(
    ([name, member]) =>
      !name.startsWith('_') &&
      (!name.endsWith('_path') || member === null || isReviewPath(member)) &&
      isReviewJson(member, depth + 1),
  )
}

export const areDifferent = (values: readonly unknown[]): boolean =>
  new Set(values).size === values.length

/** Whether a path is the folder itself or lies in it. */
export const isWithin = (path: string, folder: string): boolean =>
  path === folder || path.startsWith(`${folder}/`)
