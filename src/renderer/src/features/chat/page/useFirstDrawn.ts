import { useEffect, useState } from 'react'
import type { Transcript } from '@renderer/features/transcript'
import { nextFrame } from '@renderer/kit/lib/nextFrame'

const PER_FRAME = 5

/** However short they are, so many messages fill a screen. */
const SCREENFUL = 20
/** Twice as many as lines of full width have in them, for links hold more than they show. */
const CHARACTERS_PER_PIXEL = 7

/** Where the messages begin that fill the window, counted from the end. */
function startOfLastScreen(messages: Transcript): number {
  let characters = innerHeight * CHARACTERS_PER_PIXEL
  let start = messages.length
  while (start > 0 && characters > 0 && messages.length - start < SCREENFUL) {
    start -= 1
    const message = messages[start]
    if (message && 'text' in message) characters -= message.text.length
  }
  return start
}

/**
 * The place of the first message that is drawn by now: the end of a conversation is there at once, the
 * others follow while nobody sees them, a few with each frame.
 */
export function useFirstDrawn(messages: Transcript): number {
  const firstId = messages[0]?.id
  const begin = () => ({ firstId, start: startOfLastScreen(messages) })
  const [drawn, setDrawn] = useState(begin)
  // Another beginning means that older messages have come.
  const { start } = drawn.firstId === firstId ? drawn : begin()
  if (drawn.firstId !== firstId) setDrawn({ firstId, start })
  useEffect(
    () =>
      start > 0
        ? nextFrame(() => setDrawn({ firstId, start: Math.max(0, start - PER_FRAME) }))
        : undefined,
    [firstId, start],
  )
  return start
}
