import { expect, it } from 'vitest'
import type { DraftChange } from '@shared/bridge'
import { startDeployment } from '@shared/testing/startDeployment'
import { signInTo } from '@renderer/services/session/testing/signIn'
import { createDrafts } from './createDrafts'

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
  const hearOf = (text: string, returned?: string) =>
    hear({ ...owner, chat: 'new', text, returned })
  return { drafts, written, hearOf, leave: () => leave() }
}

it('keeps what comes back from a closed window while somebody writes', async () => {
  const { drafts, hearOf, written } = await writeInWindow()
  hearOf('Ask Ines.', 'Ask Ines.')
  expect(drafts.textOf('new')).toBe('Ask Ines.')
  drafts.write('new', 'Ask Ines. Or Tomás.')
  // The program has not heard of the last word yet.
  hearOf('First of all:\n\nAsk Ines.', 'First of all:')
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
