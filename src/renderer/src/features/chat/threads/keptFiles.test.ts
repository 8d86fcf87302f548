import { expect, it } from 'vitest'
import { conversationMessagesForUi } from '@renderer/features/transcript'
import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import { chipOf, textOfFiles, withKeptFiles, withoutTakenFiles } from './keptFiles'

const uploaded = (filename: string): ChatAttachment => ({
  kind: 'loomwell_document',
  status: 'ready',
  document_id: filename,
  path: `uploads/${filename}`,
  filename,
  content_type: 'text/markdown',
  size_bytes: 3,
})

it('brings back the files of a lost message with those of the draft, without what was taken', () => {
  const [lost, begun] = ['a.md', 'b.md'].map((name) => textOfFiles([chipOf(uploaded(name))]))
  const files = withKeptFiles([], `${lost}\n\n${begun}`)
  expect(files.map(({ filename }) => filename)).toEqual(['a.md', 'b.md'])
  const question = {
    id: '1',
    role: 'user' as const,
    content: 'Hi',
    attachments: [uploaded('a.md')],
  }
  const messages = conversationMessagesForUi({
    id: 'c',
    title: '',
    updated_at: '',
    messages: [question],
  })
  expect(withoutTakenFiles(files, messages)).toEqual([files[1]])
})
