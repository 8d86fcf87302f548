import { expect, it } from 'vitest'
import {
  authChatSuggestionsBody,
  authRegisterBody,
  buildBearerHeaders,
  buildJsonHeaders,
  fileDropParts,
  googleLoginUrlBody,
  requireNamedUploadFile,
  uploadExtensionMismatch,
} from './index'

it('lets a token win over the caller in JSON requests, and the caller win in forms', () => {
  const own = { authorization: 'Basic x' }
  expect(Object.fromEntries(buildJsonHeaders('t', own))).toEqual({
    authorization: 'Bearer t',
    'content-type': 'application/json',
  })
  expect(Object.fromEntries(buildJsonHeaders('', { ...own, 'Content-Type': 'text/csv' }))).toEqual({
    ...own,
    'content-type': 'text/csv',
  })
  expect(Object.fromEntries(buildBearerHeaders('t', own))).toEqual(own)
  expect(Object.fromEntries(buildBearerHeaders('t'))).toEqual({ authorization: 'Bearer t' })
})

it.each([
  [
    authRegisterBody({ email: 'a@b', password: 'p' }),
    { email: 'a@b', password: 'p', full_name: null },
  ],
  [authChatSuggestionsBody({ enabled: 'true' }), { chat_suggestions_enabled: false }],
  [googleLoginUrlBody({ inviteKey: '  ' }), { intent: 'login', completion: 'browser_poll' }],
])('sends the body %#', (body, sent) => {
  expect(JSON.parse(JSON.stringify(body))).toEqual(sent)
})

it('takes a file with a name and bytes, and no other', () => {
  expect(requireNamedUploadFile({ name: ' a ', bytes: [1, 255] }, 'm')).toEqual({
    name: ' a ',
    contentType: 'application/octet-stream',
    bytes: new Uint8Array([1, 255]),
  })
  for (const file of [
    undefined,
    { name: ' ', bytes: [] },
    { name: 'a' },
    { name: 'a', bytes: [256] },
  ]) {
    expect(() => requireNamedUploadFile(file, 'No file.', 'backend_error')).toThrow(
      expect.objectContaining({ code: 'backend_error', message: 'No file.' }),
    )
  }
})

it('orders the parts of a file drop and leaves blank ones out', () => {
  const files = [{ name: 'a.txt', contentType: 'text/plain', bytes: [1] }]
  const parts = fileDropParts({
    files,
    scope: '',
    destinationPath: ' ',
    instructions: ' x ',
    idempotencyKey: 'k',
  })
  expect(parts).toEqual([
    {
      type: 'file',
      name: 'files',
      filename: 'a.txt',
      contentType: 'text/plain',
      bytes: new Uint8Array([1]),
    },
    { type: 'field', name: 'scope', value: 'private' },
    { type: 'field', name: 'instructions', value: ' x ' },
    { type: 'field', name: 'idempotency_key', value: 'k' },
  ])
  expect(() => fileDropParts({ files: [...files, { bytes: [1] }] })).toThrow(
    expect.objectContaining({
      code: 'validation_failed',
      message: 'Upload requires a named file payload.',
    }),
  )
})

it.each([
  ['C:\\tmp\\Report.PDF', 'report.pdf', true],
  ['/tmp/report.tar.gz', 'report.gz', true],
  ['/a.b/README', 'readme', true],
  ['/tmp/.env', 'env', true],
  ['/tmp/.env', 'env.txt', false],
  ['/tmp/report.pdf', 'report', false],
])('compares the types of %s and %s', (path, filename, same) => {
  const message = 'The upload source path and filename extensions do not match.'
  expect(uploadExtensionMismatch(path, filename)).toBe(same ? undefined : message)
})
