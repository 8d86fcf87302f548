import { expect, it } from 'vitest'
import type { DraftChange } from '@shared/bridge'
import { startDeployment } from '@shared/testing/startDeployment'
import { signInTo } from '@renderer/services/session/testing/signIn'
import { createDrafts } from './createDrafts'
import { sentNameOf } from './sentMessages'

/** Drafts in a window whose field is being written in, with what they tell the others. */
async function writeInWindow() {
  const { session } = signInTo(await startDeployment())
  const written: string[] = []
  let hear = (_change: DraftChange) => {}
  let leave = () => {}
  const drafts = createDrafts({
    keeper: {
      read: async () => ({}),
      write: async ({ text }) => void written.push(text),
      onChanged: (listener) => ((hear = listener), () => undefined),
    },
    field: { isFocused: () => true, onLeft: (listener) => void (leave = listener) },
  })
  drafts.enter(session)
  const owner = { instanceId: session.instanceId ?? session.apiBase, userId: session.userId }
  const hearOf = (text: string, more: Partial<DraftChange> = {}) =>
    hear({ ...owner, chat: 'new', text, ...more })
  return { drafts, written, hearOf, leave: () => leave() }
}

it('keeps what comes back from a closed window while somebody writes', async () => {
  const { drafts, hearOf, written } = await writeInWindow()
  hearOf('Ask Ines.', { returned: 'Ask Ines.' })
  expect(drafts.textOf('new')).toBe('Ask Ines.')
  drafts.write('new', 'Ask Ines. Or Tomás.')
  // The program has not heard of the last word yet.
  hearOf('First of all:\n\nAsk Ines.', { returned: 'First of all:' })
  expect(written.at(-1)).toBe('First of all:\n\nAsk Ines. Or Tomás.')
})

it('shows at once what another window could not send, and other changes when the field is left', async () => {
  const { drafts, hearOf, leave } = await writeInWindow()
  hearOf('Ask Ines.')
  expect(drafts.textOf('new')).toBe('Ask Ines.')
  hearOf('Ask Tomás.')
  drafts.write('new', drafts.textOf('new'))
  expect(drafts.textOf('new')).toBe('Ask Ines.')
  leave()
  expect(drafts.textOf('new')).toBe('Ask Tomás.')
})

it('remembers what was sent as long as the draft here still says it', async () => {
  const { drafts, hearOf, leave } = await writeInWindow()
  const sent = { chat: sentNameOf('1') }
  hearOf('{}', sent)
  hearOf('Ask Ines.')
  // Another window has found out that it has arrived.
  hearOf('', sent)
  hearOf('')
  hearOf('Hello', { chat: 'another' })
  expect(drafts.textOf('new')).toBe('Ask Ines.')
  expect(drafts.textOf(sent.chat)).toBe('{}')
  leave()
  expect(drafts.textOf('new')).toBe('')
  expect(drafts.textOf(sent.chat)).toBe('')
})
