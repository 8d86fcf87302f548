/*
 * Checks that windows which edit one draft at the same time end up with the same joined text. Most
 * cases open pages on a shared program and compare what it has kept with what the windows show;
 * one runs `createDrafts` alone with its page keeper. Whether a step waits for `settled` decides
 * if a window already knows of the other's change.
 */
import { expect, it } from 'vitest'
import { atEnd } from '@shared/testing/atEnd'
import { createTestClock } from '@shared/testing/testClock'
import type { Session } from '@shared/session'
import { createDrafts } from './createDrafts'
import { createWindowedProgram } from './testing/windowedProgram'

const session = { instanceId: 'one', userId: 'maria' } as Session
/**
 * `setImmediate` fires after the pending promise callbacks have run, so reads and changes under
 * way get through first.
 */
const settled = () => new Promise((resolve) => setImmediate(resolve))

/** Windows that show the same draft. */
async function openWindows(text: string) {
  const program = createWindowedProgram(createTestClock(), ['one'])
  atEnd(() => program.end())
  const openWindow = () => {
    const { close, drafts } = program.openPage()
    drafts.enter(session)
    return { ...drafts, close }
  }
  const windows = [openWindow(), openWindow()] as const
  await settled()
  windows[0].write('new', text)
  await settled()
  const texts = async () => {
    await settled()
    // Removing a draft deletes its entry, hence the empty default.
    const { new: kept = '' } = program.draftsOf({ instanceId: 'one', userId: 'maria' })
    return [kept, ...windows.map(({ textOf }) => textOf('new'))]
  }
  return { openWindow, texts, windows }
}

it.each([
  ['Ask Ines.', '', 'Ask Ines. And Tomás.', ' And Tomás.'],
  ['Ask Ines.', 'First of all:\n\nAsk Ines.', 'Ask Ines. And', 'First of all:\n\nAsk Ines. And'],
  ['', 'First of all:', 'Ask', 'First of all:\n\nAsk'],
])('changes %j to %j in one window and to %j in the other', async (text, first, second, joined) => {
  const { texts, windows } = await openWindows(text)
  windows[0].write('new', first)
  // Nothing settles between the two writes, so this one still starts from `text`. In the first row
  // one window removes "Ask Ines." while the other appends to it: only the appended " And Tomás."
  // is left.
  windows[1].write('new', second)
  expect(await texts()).toEqual([joined, joined, joined])
})

it('keeps what comes back from a closed window while somebody writes', async () => {
  const { texts, windows } = await openWindows('Ask Ines.')
  windows[1].writeSent('new', 'First of all:')
  await settled()
  windows[1].close()
  // Written before the returned text has arrived, so the change starts from "Ask Ines." and must
  // not push out "First of all:".
  windows[0].write('new', 'Ask Ines. Or Tomás.')
  const joined = 'First of all:\n\nAsk Ines. Or Tomás.'
  // The closed window is left out of the comparison.
  expect((await texts()).slice(0, 2)).toEqual([joined, joined])
})

it('keeps what a page writes before its saved drafts are there', async () => {
  const drafts = createDrafts()
  drafts.enter(session)
  // The read that `enter` began is still under way: the change waits in `own` and is laid over
  // whatever the read brings.
  drafts.write('new', 'Ask Ines.')
  await settled()
  expect(drafts.textOf('new')).toBe('Ask Ines.')
  drafts.write('new', '')
  await settled()
  expect(drafts.textOf('new')).toBe('')
})

it('joins what is written before the saved drafts are there with them', async () => {
  const { openWindow, texts } = await openWindows('Ask Ines.')
  const { textOf, write } = openWindow()
  write('new', 'Or', '')
  // Each change names the text it started from, so both can be replayed over the saved one: "Ask
  // Ines." becomes "Ask Ines.\n\nOr", then "Ask Ines.\n\nOr Tomás".
  write('new', 'Or Tomás', 'Or')
  expect(await texts()).toContain('Ask Ines.\n\nOr Tomás')
  expect(textOf('new')).toBe('Ask Ines.\n\nOr Tomás')
})
