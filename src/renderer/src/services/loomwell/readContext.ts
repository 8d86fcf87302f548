/** Under which access something is read, when it is not the person's own. */
export interface ReadContext {
  /** The whole company's. */
  companyWide?: boolean
  /** That of an answer in this conversation, which cites it. */
  citationConversationId?: string
}

/** What a command says of it: nothing when the person reads on their own right. */
export const readContextArgs = ({ companyWide, citationConversationId }: ReadContext = {}) => ({
  companyWide: companyWide || undefined,
  citationConversationId: citationConversationId || undefined,
})
