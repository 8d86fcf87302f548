import { expect, it } from 'vitest'
import type { DraftChange } from '@shared/bridge'
import { startDeployment } from '@shared/testing/startDeployment'
import { signInTo } from '@renderer/services/session/testing/signIn'
import { createDrafts } from './createDrafts'

it('keeps what comes back from a closed window while somebody writes', async () => {
  const { session } = signInTo(await startDeployment())
  const written: string[] = []
  let hear = (_change: DraftChange) => {}
  const drafts = createDrafts({
    keeper: {
      read: async () => ({}),
      write: async ({ text }) => void written.push(text),
      onChanged: (listener) => ((hear = listener), () => undefined),
    },
    field: { isFocused: () => true, onLeft: () => undefined },
  })
  drafts.enter(session)
  const owner = { instanceId: session.instanceId ?? session.apiBase, userId: session.userId }
  const comeBack = (returned: string, text: string) =>
    hear({ ...owner, chat: 'new', text, returned })
  comeBack('Ask Ines.', 'Ask Ines.')
  expect(drafts.textOf('new')).toBe('Ask Ines.')
  drafts.write('new', 'Ask Ines. Or Tomás.')
  // The program has not heard of the last word yet.
  comeBack('First of all:', 'First of all:\n\nAsk Ines.')
  expect(written.at(-1)).toBe('First of all:\n\nAsk Ines. Or Tomás.')
})
