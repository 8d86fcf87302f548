import { z } from 'zod'
import type { Access } from '../../data/knowledge/access.ts'
import {
  companionFolder,
  isInside,
  nameOf,
  type KnowledgeNode,
} from '../../data/knowledge/nodes.ts'
import type { Data } from '../../data/index.ts'
import type { Person } from '../../data/people.ts'
import { notFound } from '../../http/errors.ts'
import { flag } from '../../http/schemas.ts'

/** How somebody came to a node, when it is not one of their own: across the company, or by a citation. */
export const readContext = z.strictObject({
  companyWide: flag.optional(),
  citationConversationId: z.string().optional(),
})
export type ReadContext = z.output<typeof readContext>

export interface Reading {
  access(node: KnowledgeNode, user: Person, context: ReadContext): Access | null
  open(path: string, user: Person, context: ReadContext): { node: KnowledgeNode; access: Access }
  /** A file may also be seen through a document that shows it. */
  accessThrough(
    documentPath: string,
    file: KnowledgeNode,
    user: Person,
    context: ReadContext,
  ): Access | null
}

export function createReading({ chats, knowledge }: Data): Reading {
  /** Whether an answer in one of the person's own conversations quotes the node. */
  const isCited = (node: KnowledgeNode, user: Person, conversationId: string | undefined) =>
    chats.conversations
      .filter(({ id, user_id }) => id === conversationId && user_id === user.id)
      .flatMap(({ messages }) => messages)
      .some(({ citations = [] }) => citations.some(({ document }) => document?.id === node.id))

  const reading: Reading = {
    access: (node, user, { citationConversationId, companyWide }) =>
      knowledge.access(node, user, companyWide) ??
      (isCited(node, user, citationConversationId)
        ? { level: 'read_only', source: 'company_wide' }
        : null),
    open(path, user, context) {
      const node = knowledge.find(path, user)
      const access = node ? reading.access(node, user, context) : null
      if (!node || !access) throw notFound('There is nothing at this path')
      return { node, access }
    },
    accessThrough(documentPath, file, user, context) {
      const document = knowledge.find(documentPath, user)
      const isShown =
        document &&
        (isInside(file.path, companionFolder(document.path)) ||
          document.content.includes(nameOf(file.path)))
      return isShown ? reading.access(document, user, context) : null
    },
  }
  return reading
}
