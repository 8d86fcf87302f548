import { toHtml } from 'hast-util-to-html'
import { NO_DEFINITIONS } from './definitions'
import { drawBlock } from './htmlTree'

/** An author's HTML without what could do harm, as a text. */
export const sanitizeAuthorHtml = (html: string): string =>
  toHtml(drawBlock(html, { definitions: NO_DEFINITIONS, chatBlocks: false }))
