/*
 * Checks that the scroll offset survives both a jump during opening and one that comes some frames
 * later.
 */
import { expect, it } from 'vitest'
import { preserveActiveChatScroll } from './preserveActiveChatScroll'

/**
 * The promise hands its resolve function straight to requestAnimationFrame.
 */
const frame = () => new Promise(requestAnimationFrame)

it('puts the transcript back as long as the panel beside it moves', async () => {
  document.body.innerHTML = '<div class="active-chat"><ol class="message-list"></ol></div>'
  const list = document.querySelector('.message-list') ?? expect.unreachable()
  const jump = () => {
    list.scrollTop = 0
  }
  list.scrollTop = 480
  preserveActiveChatScroll(document.body, () => {
    jump()
    // This jump comes two frames after opening, so putting the offset back once would not be
    // enough.
    void frame().then(frame).then(jump)
  })
  expect(list.scrollTop).toBe(480)
  // Waits one frame longer than the late jump needs, so that the last check cannot pass before it.
  await frame().then(frame).then(frame)
  expect(list.scrollTop).toBe(480)
})
