import { toHtml } from 'hast-util-to-html'
import { drawBlock } from './htmlTree'
import { NO_DEFINITIONS } from './parser'

/** An author's HTML without what could do harm, as a text. */
export const sanitizeAuthorHtml = (html: string): string =>
  toHtml(drawBlock(html, { definitions: NO_DEFINITIONS, chatBlocks: false }))
