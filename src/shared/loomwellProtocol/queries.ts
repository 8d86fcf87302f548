import { textOf } from '../json/records'
import type { Args } from './args'

type QueryMembers = Record<string, unknown>

const present = (members: QueryMembers) =>
  Object.entries(members)
    .filter(([, value]) => value !== undefined && value !== null)
    .map(([name, value]) => [name, String(value)] as [string, string])

/** A form-encoded query of the members that have a value, in their order; empty when none has. */
export function formQuery(members: QueryMembers): string {
  const query = new URLSearchParams(present(members)).toString()
  return query && `?${query}`
}

/** The same with values encoded as URI components: a space is `%20` rather than `+`. */
export function uriQuery(members: QueryMembers): string {
  const query = present(members).map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
  return query.length ? `?${query.join('&')}` : ''
}

/** Under which access a document or asset is read: the whole company's, or that of a cited chat. */
export type ReadContext = Args<'companyWide' | 'citationConversationId'>

const readContext = ({ companyWide, citationConversationId }: ReadContext) => ({
  companyWide: companyWide === true ? true : undefined,
  citationConversationId: textOf(citationConversationId),
})

export const knowledgeReadQuery = (args: ReadContext = {}): string => formQuery(readContext(args))

export const assetEmbedQuery = (args: ReadContext & Args<'referrer'> = {}): string =>
  formQuery({ referrer: textOf(args.referrer) || undefined, ...readContext(args) })

export const assetDownloadQuery = (args: ReadContext = {}): string =>
  formQuery({ intent: 'download', ...readContext(args) })
