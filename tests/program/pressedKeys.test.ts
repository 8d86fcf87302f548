import type { XEvent } from 'x11'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { tapKey } from '@main/speech/dictation/keys/linuxKeys'
import { openDisplay } from '../support/display'
import { eventually } from '../support/eventually'
import { openOtherProgram } from '../support/otherProgram'
import { startWindowManager } from '../support/windowManager'

const V = 47
/** Marks what one program sends to another. Some throw such keys away. */
const SENT = 0x80

let display: { close(): void }
let manager: { stop(): void }
beforeAll(async () => {
  display = await openDisplay()
  manager = await startWindowManager()
})
afterAll(() => {
  manager.stop()
  display.close()
})

it('presses keys that other programs take for those of a person', async () => {
  const program = await openOtherProgram()
  const events: XEvent[] = []
  program.onEvent((event) => events.push(event))
  await eventually(() => {
    tapKey(V, [])
    expect(events.map(({ name }) => name)).toContain('KeyPress')
  })
  expect(events.filter(({ rawData: [kind = 0] }) => kind & SENT)).toEqual([])
  program.close()
})
