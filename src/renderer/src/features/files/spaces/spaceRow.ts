import type { RefObject } from 'react'
import type { KnowledgeFolder } from '@renderer/services/loomwell/knowledge/spaces'

/** The row of a Space, which gets the focus back. It may be drawn anew by then. */
export const rowOfSpace = ({ code }: KnowledgeFolder): RefObject<HTMLElement | null> => ({
  get current() {
    return document.querySelector<HTMLElement>(`.file-area-item[data-path="${CSS.escape(code)}"]`)
  },
})

/** What the row is called for screen readers. */
export const nameOfSpace = ({ name, audience }: KnowledgeFolder): string =>
  `${name}, ${audience === 'deployment' ? 'Public' : 'Private'} Space`
