/*
 * Runs the upload client against one deployment that the whole file shares, with the same
 * expectations for each entry of runtimes. The choice between storage and the form is tested apart
 * from that, with a fake client that notes which way was taken. The last tests send a real file
 * from disk through a window's transport, show what a plain page gets instead, and check names
 * that become documents.
 */
import type { UploadProgressEvent } from '@shared/bridge'
import { uniqueId } from '@shared/ids/uniqueId'
import { MAX_UPLOAD_BYTES } from '@shared/uploadLimits'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, describe, expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { connectAsPage, signInTo } from '../../session/testing/signIn'
import { LoomwellHttpError } from '../transport'
import { connectAsWindow, runtimes } from '../testing/runtimes'
import {
  createAttachmentUploads,
  isTextLikeAttachment,
  type UploadCapability,
} from './attachmentUploads'
import { createUploadClient } from './uploadClient'
import { getDesktopFilePath, onUploadProgress, type FileBridge } from './desktopFiles'

/**
 * The quotes and the space in the name have to survive the form's encoding. Its two bytes are the
 * count that the expectations below find as size_bytes and bytes.
 */
const picture = { name: 'Lamp "2".png', contentType: 'image/png', bytes: [137, 80] }

const deployment = await startDeployment({ logo: '<svg xmlns="http://www.w3.org/2000/svg"/>' })
// Without this, looking at the first request or counting requests would include those of earlier
// tests, since the deployment outlives each of them.
beforeEach(() => deployment.traffic.clear())

const signedIn = () => signInTo(deployment).session
/**
 * The bodies of the POSTs since the last clearing; the "/v1" is added here, so callers pass the
 * path without it.
 */
const sentTo = (path: string) => deployment.traffic.to('POST', `/v1${path}`).map(({ body }) => body)

describe.each(runtimes)('%s', (_, connect) => {
  const uploads = () => createUploadClient(connect(signedIn()))

  it('a file waits for its message until somebody takes it away', async () => {
    const client = uploads()
    const idempotencyKey = uniqueId()
    const send = () => client.uploadChatAttachment(picture, { idempotencyKey })
    const attachment = await send()
    // The second send carries the same key and gets the first attachment back, not a second one.
    expect(await send()).toEqual(attachment)
    expect(attachment).toMatchObject({ status: 'ready', kind: 'file_asset', size_bytes: 2 })
    // No uploadId was given and none is sent; the key follows the file as a field of its own.
    expect(sentTo('/chat/uploads')[0]).toEqual([
      { name: 'file', filename: picture.name, contentType: 'image/png', bytes: 2 },
      { name: 'idempotency_key', value: idempotencyKey },
    ])
    await client.deleteChatAttachment(attachment)
    // Deleting is not repeatable: the second call finds nothing and rejects with 404.
    await expect(client.deleteChatAttachment(attachment)).rejects.toMatchObject({ httpStatus: 404 })
  })

  it('the deployment fetches an image that people name', async () => {
    const url = `${deployment.origin}/branding/logo.svg`
    expect(await uploads().attachChatImageFromUrl(url)).toMatchObject({
      content_type: 'image/svg+xml',
    })
    // A blank address is refused with status 0, the mark of a failure that no HTTP answer stands
    // behind. The pattern is tied to the end only, so words may come before it.
    await expect(uploads().attachChatImageFromUrl(' ')).rejects.toMatchObject({
      message: expect.stringMatching(/Attaching an image requires a source url\.$/),
      httpStatus: 0,
    })
  })

  it('dropped files arrive together or not at all', async () => {
    const files = ['one.md', 'two.png'].map((name) => ({ ...picture, name }))
    // The blank instructions must leave no part in the form. The list expected below proves it,
    // because toMatchObject also compares the lengths of arrays; scope is not given and arrives as
    // "private".
    const drop = { files, classification: 'internal', destinationPath: '~/raw', instructions: ' ' }
    const { batch_id } = await uploads().createFileDrop({ ...drop, uploadId: 'u' })
    expect(sentTo('/file-drops')).toMatchObject([
      [
        { name: 'files', filename: 'one.md' },
        { name: 'files', filename: 'two.png' },
        { name: 'scope', value: 'private' },
        { name: 'destination_path', value: '~/raw' },
        { name: 'classification', value: 'internal' },
      ],
    ])
    const { status, files: filed } = await uploads().getFileDropStatus(batch_id)
    expect([status, filed.length]).toEqual(['processing', 2])

    // One file without a name stops all three: the count of requests stays at the one from the
    // drop before.
    const nameless = uploads().createFileDrop({ files: [...files, { ...picture, name: '' }] })
    await expect(nameless).rejects.toMatchObject({ code: 'validation_failed', httpStatus: 0 })
    expect(sentTo('/file-drops')).toHaveLength(1)
  })
})

describe('a file that people pick for a message', () => {
  const capability: UploadCapability = { directUploadEnabled: true, maxUploadBytes: 2 * 1024 ** 3 }
  const upload = { uploadId: 'u', idempotencyKey: 'key', contentType: 'image/png' }
  // The own property hides the real size, so a file can claim a GiB while arrayBuffer still yields
  // the three bytes of "png".
  const fileOf = (name: string, size: number) =>
    Object.defineProperty(new File(['png'], name), 'size', { value: size })
  const bridge: FileBridge = {
    on: () => () => undefined,
    getPathForFile: async (file) => {
      // The throw stands for a file without a path; getDesktopFilePath turns it into null, which
      // leads to the form.
      if (!(file instanceof File) || file.name === 'pasted.png') throw new Error('Not on disk.')
      return `/home/maria/${file.name}`
    },
  }

  // Each call starts with an empty list of ways, to which the fake client adds a line per attempt,
  // failed ones included.
  function uploading(isDirectSupported = true, able = capability) {
    const ways: string[] = []
    const attachment = {
      status: 'ready',
      path: 'p',
      filename: 'f',
      content_type: 't',
      size_bytes: 3,
      kind: 'loomwell_document',
      document_id: 'd',
    } as const
    const uploads = createAttachmentUploads({
      bridge,
      capability: () => able,
      client: {
        async uploadChatAttachmentDirect({ path }, uploadId) {
          ways.push(`${uploadId} straight from ${path}`)
          if (isDirectSupported) return attachment
          // The code is what makes the upload fall back to the form; the status 501 plays no part
          // in that.
          throw new LoomwellHttpError('Unsupported', 'direct_upload_unsupported', 501)
        },
        async uploadChatAttachment({ name, bytes }, { idempotencyKey, uploadId } = {}) {
          ways.push(`${uploadId} ${name} as ${bytes.length} bytes, key ${idempotencyKey}`)
          return attachment
        },
      },
    })
    return { uploads, ways }
  }

  const GIB = 1024 ** 3
  // The first file is far above MAX_UPLOAD_BYTES, yet goes straight from disk under the
  // deployment's own limit. The second has no path. The third has "md" among its suffixes, so it
  // takes the form although a path exists, and goes without a key.
  it.each([
    ['photo.png', GIB, 2 * GIB, 'u straight from /home/maria/photo.png'],
    ['pasted.png', 3, MAX_UPLOAD_BYTES, 'u pasted.png as 3 bytes, key key'],
    ['report.md.pdf', 3, MAX_UPLOAD_BYTES, 'u report.md.pdf as 3 bytes, key undefined'],
  ])('%s goes by the best way open to it', async (name, size, limit, way) => {
    const { uploads, ways } = uploading()
    expect(await uploads.maxBytes(fileOf(name, size))).toBe(limit)
    await uploads.upload(fileOf(name, size), upload)
    expect(ways).toEqual([way])
  })

  it('goes through the deployment when storage turns out to be closed, unless it is too large', async () => {
    const { uploads, ways } = uploading(false)
    await uploads.upload(fileOf('a.png', MAX_UPLOAD_BYTES), upload)
    // The refused direct attempt and the form after it make two.
    expect(ways).toHaveLength(2)
    // One byte more and the form is no longer open: only the direct attempt is added, 2 + 1 = 3,
    // and its failure reaches the caller.
    await expect(uploads.upload(fileOf('b.png', MAX_UPLOAD_BYTES + 1), upload)).rejects.toThrow()
    expect(ways).toHaveLength(3)
  })
})

it('the main process streams a picked file to storage and tells how far it is', async () => {
  const directory = await mkdtemp(join(tmpdir(), 'loomwell-upload-'))
  const path = join(directory, 'lamp.png')
  await writeFile(path, 'png')
  const progress: UploadProgressEvent[] = []
  // The listener has to be in place before the upload starts, as the events arrive while it runs.
  const transport = connectAsWindow(signedIn(), (event) => progress.push(event))
  const attachment = await createUploadClient(transport).uploadChatAttachmentDirect(
    { path, name: 'lamp.png' },
    'u1',
  )
  // The upload reads from this path, so the directory may go only once the attachment is back.
  await rm(directory, { recursive: true })
  expect(attachment).toMatchObject({ filename: 'lamp.png', size_bytes: 3 })
  expect(progress.at(-1)).toEqual({ uploadId: 'u1', bytesSent: 3, totalBytes: 3, phase: 'done' })
})

it('a web page knows no files on disk, and hears of no progress', async () => {
  const direct = createUploadClient(connectAsPage(signedIn())).uploadChatAttachmentDirect({
    path: '/a',
    name: 'a',
  })
  await expect(direct).rejects.toThrow(
    'Direct-to-storage attachment upload is only available in the desktop app.',
  )
  expect(await getDesktopFilePath(undefined, new File([], 'a'))).toBeNull()
  // The result is called as well: even without a bridge there must be a function to unsubscribe
  // with.
  onUploadProgress(undefined, () => undefined)()
})

// Only what follows a dot counts, so "md" alone is a name and not a suffix, while "md" in the
// middle of "report.md.pdf" is enough.
it.each([
  ['notes.txt.md', true],
  ['NOTES.YML', true],
  ['report.md.pdf', true],
  ['README', false],
  ['md', false],
  ['photo.png', false],
])('tells from the name %s whether it becomes a document', (name, isTextLike) => {
  expect(isTextLikeAttachment(name)).toBe(isTextLike)
})
