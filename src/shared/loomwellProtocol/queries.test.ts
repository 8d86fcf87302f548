import { expect, it } from 'vitest'
import { assetDownloadQuery, assetEmbedQuery, knowledgeReadQuery } from './queries'

it.each([
  [knowledgeReadQuery(), ''],
  [knowledgeReadQuery({ companyWide: 'true' }), ''],
  [
    knowledgeReadQuery({ citationConversationId: '', companyWide: true }),
    '?companyWide=true&citationConversationId=',
  ],
  [assetEmbedQuery({ referrer: '', companyWide: false }), ''],
  [
    assetEmbedQuery({ citationConversationId: 'c', referrer: 'a b/c' }),
    '?referrer=a+b%2Fc&citationConversationId=c',
  ],
  [assetDownloadQuery(), '?intent=download'],
  [assetDownloadQuery({ companyWide: true }), '?intent=download&companyWide=true'],
])('writes the query %#', (query, expected) => {
  expect(query).toBe(expected)
})
