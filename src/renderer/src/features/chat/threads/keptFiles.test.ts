import { expect, it } from 'vitest'
import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import { chipOf, cutOff, textOfFiles, withKeptFiles } from './keptFiles'

const uploaded = (filename: string): ChatAttachment => ({
  kind: 'loomwell_document',
  status: 'ready',
  document_id: filename,
  path: `uploads/${filename}`,
  filename,
  content_type: 'text/markdown',
  size_bytes: 3,
})

it('brings back the files of a lost message with those of the draft', () => {
  const [lost, begun] = ['a.md', 'b.md'].map((name) => textOfFiles([chipOf(uploaded(name))]))
  const kept = `${lost}\n\n${begun}`
  const files = withKeptFiles([], kept)
  expect(files.map(({ filename }) => filename)).toEqual(['a.md', 'b.md'])
  // Only what is known as it is kept can be taken out of there when it is sent.
  expect(textOfFiles(files)).toBe(kept)
})

it('names a file that was cut off when the program ended, until somebody removes it', () => {
  const kept = textOfFiles(cutOff([{ id: '1', filename: 'Offer.pdf', status: 'uploading' }]))
  const files = withKeptFiles([], kept)
  expect(files).toMatchObject([{ filename: 'Offer.pdf', status: 'failed' }])
  expect(textOfFiles(files)).toBe(kept)
  expect(withKeptFiles(files, '')).toEqual([])
})
