import { nextFrame } from '@renderer/kit/lib/nextFrame'

/** Leaves the transcript where it is while a panel opens beside it and its lines break anew. */
export function preserveActiveChatScroll<T>(frame: HTMLElement | null, open: () => T): T {
  const list = frame?.querySelector('.active-chat .message-list')
  const offset = list?.scrollTop ?? 0
  const opened = open()
  if (!list) return opened
  const putBack = () => {
    list.scrollTop = offset
  }
  putBack()
  nextFrame(() => {
    putBack()
    nextFrame(putBack)
  })
  return opened
}
