import { z } from 'zod'

/** Query values come as text. */
export const flag = z.literal('true').transform(() => true)
export const wholeNumber = z.string().regex(/^\d+$/, 'Expected a whole number').transform(Number)

/** How a knowledge node is read: on one's own right, across the company, or through a citation. */
export const readContext = z
  .strictObject({ companyWide: flag.optional(), citationConversationId: z.string().optional() })
  .transform(({ companyWide = false, citationConversationId }) => ({
    companyWide: companyWide || Boolean(citationConversationId),
  }))
