import { textOf } from '../json/records'
import type { Args } from './args'

type QueryValue = string | number | boolean | null | undefined

/** A form-encoded query of the members that have a value, in their order; empty when none has. */
export function formQuery(members: Record<string, QueryValue>): string {
  const query = new URLSearchParams()
  for (const [name, value] of Object.entries(members)) {
    if (value !== undefined && value !== null) query.append(name, String(value))
  }
  const text = query.toString()
  return text && `?${text}`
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
