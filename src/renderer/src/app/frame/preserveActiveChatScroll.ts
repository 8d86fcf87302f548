import { nextFrame } from '@renderer/kit/lib/nextFrame'

/** Leaves the transcript where it is while a panel opens beside it and its lines break anew. */
export function preserveActiveChatScroll(frame: HTMLElement | null, open: () => void): void {
  const list = frame?.querySelector('.active-chat .message-list')
  const offset = list?.scrollTop ?? 0
  open()
  if (!list) return
  const putBack = () => {
    list.scrollTop = offset
  }
  putBack()
  nextFrame(() => {
    putBack()
    nextFrame(putBack)
  })
}
