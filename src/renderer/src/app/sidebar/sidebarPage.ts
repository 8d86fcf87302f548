import type { PageLocation } from '@renderer/kit/router/pageHistory'
import { isOverlayPath, pageAt } from '../pages'

/** The page of the rail that an address belongs to; null for settings and administration, which lie over a page. */
export function railPageAt(pathname: string): string | null {
  if (isOverlayPath(pathname)) return null
  const { path, rail } = pageAt(pathname)
  return rail ? path : 'chat'
}

/** Whether the list of chats takes the place of the page, for want of room beside it. */
export const isChatListShown = ({ state }: PageLocation): boolean => state?.isChatListShown === true
