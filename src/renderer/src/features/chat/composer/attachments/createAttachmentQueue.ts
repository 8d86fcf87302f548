/*
 * Takes files and found images into the list of an unsent message and sees each through to ready
 * or failed. `add`, `retry` and `resume` lead to `upload`, which calls `send` until the outcome is
 * no longer 'away' and passes each event through `reduceAttachments` into the target. `underWay`
 * is shared by all targets and keeps one id from running twice. The target is read afresh for each
 * change, since chips may come and go during an upload.
 */
import { CHAT_ATTACHMENT_EXTENSIONS, hasExtension } from '@shared/knowledge/fileExtensions'
import { uniqueId } from '@shared/ids/uniqueId'
import { type Clock, sleep, systemClock } from '@shared/time/clock'
import type { ComposerAttachment } from '@renderer/features/transcript'
import { defaultAuthRuntimeConfig, readAuthRuntimeConfig } from '@renderer/services/loomwell/auth'
import {
  type UploadCapability,
  createAttachmentUploads,
} from '@renderer/services/loomwell/uploads/attachmentUploads'
import { createUploadClient } from '@renderer/services/loomwell/uploads/uploadClient'
import { type FileBridge, onUploadProgress } from '@renderer/services/loomwell/uploads/desktopFiles'
import {
  describeOversizedFile,
  describeUnsupportedAttachment,
  describeUploadFailure,
} from '@renderer/services/loomwell/uploads/uploadErrors'
import { isUnreachable } from '@renderer/services/loomwell/transport'
import type { WorkspacePorts } from '@renderer/services/workspace/workspacePorts'
import { laterMs } from '../../turns/readUntil'
import type { AttachmentStore } from './attachmentStores'
import { type AttachmentEvent, reduceAttachments } from './reduceAttachments'

/** Large files keep the page busy: their chips are on screen before the first of them is read. */
const DRAW_MS = 32

/** Brings the files of unsent messages to the deployment, also while another chat is on screen. */
export interface AttachmentQueue {
  add(target: AttachmentStore, files: readonly File[]): void
  /** Has the deployment fetch an image that the agent has found. Fails when it cannot. */
  addImage(target: AttachmentStore, image: FoundImage): Promise<void>
  /**
   * Does nothing unless the chip has failed and still has its file.
   */
  retry(target: AttachmentStore, id: string): void
  /** Takes the file from the deployment, too. */
  remove(target: AttachmentStore, id: string): void
  /** Goes on with what was under way when the window left the deployment. */
  resume(target: AttachmentStore): void
}

interface FoundImage {
  resultId: string
  url: string
}

interface AttachmentQueueDeps extends Pick<WorkspacePorts, 'connection'> {
  /** Absent on the web. */
  bridge?: FileBridge
  clock?: Clock
}

type Connected = NonNullable<ReturnType<WorkspacePorts['connection']>>

const isSupported = (filename: string) => hasExtension(filename, CHAT_ATTACHMENT_EXTENSIONS)

const CONTENT_TYPES: Readonly<Record<string, string>> = {
  csv: 'text/csv',
  md: 'text/markdown',
  markdown: 'text/markdown',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
}

/**
 * A type given by the browser wins. Without one the ending decides: 'Photo.PNG' gives 'png' and so
 * image/png, while 'notes' or an unlisted ending becomes text/plain.
 */
const contentTypeOf = ({ name, type }: File) =>
  type || (CONTENT_TYPES[name.trim().toLowerCase().split('.').at(-1) ?? ''] ?? 'text/plain')

/**
 * An unsupported file is not kept in its chip, which leaves nothing to try again.
 */
function newAttachment(file: File): ComposerAttachment {
  const chip = { id: uniqueId(), filename: file.name }
  return isSupported(file.name)
    ? { ...chip, file, status: 'uploading' }
    : { ...chip, status: 'failed', error: describeUnsupportedAttachment(file.name) }
}

const find = (target: AttachmentStore, id: string) => target.read().find((each) => each.id === id)

export function createAttachmentQueue({
  connection,
  bridge,
  clock = systemClock,
}: AttachmentQueueDeps): AttachmentQueue {
  const underWay = new Set<string>()
  // Held weakly, so an entry does not keep a connection alive that is no longer used.
  const capabilities = new WeakMap<Connected, UploadCapability>()

  /** Only files on disk can go another way than through the deployment. */
  async function capabilityOf(current: Connected): Promise<UploadCapability> {
    const known = capabilities.get(current)
    if (known || !bridge) return known ?? defaultAuthRuntimeConfig
    try {
      const capability = await readAuthRuntimeConfig(current.transport)
      capabilities.set(current, capability)
      return capability
    } catch {
      return defaultAuthRuntimeConfig // Asked again with the next file.
    }
  }

  // Turns failures into events, because `upload` has no catch of its own and its callers do not
  // wait for it.
  async function send(current: Connected | null, file: File, id: string): Promise<AttachmentEvent> {
    if (!current) return { type: 'failed', id, error: 'Log in before uploading files.' }
    try {
      const capability = await capabilityOf(current)
      const client = createUploadClient(current.transport)
      const uploads = createAttachmentUploads({ client, bridge, capability: () => capability })
      const tooLarge = describeOversizedFile(file, await uploads.maxBytes(file))
      // 'refused' makes the chip drop its file, while 'failed' keeps it for another try.
      if (tooLarge) return { type: 'refused', id, error: tooLarge }
      // The id of the chip serves twice: progress finds its way back by it, and a repeated attempt
      // carries the same key as the first.
      const attachment = await uploads.upload(file, {
        uploadId: id,
        idempotencyKey: id,
        contentType: contentTypeOf(file),
      })
      return { type: 'uploaded', id, attachment }
    } catch (failure) {
      if (isUnreachable(failure)) return { type: 'away', id }
      return { type: 'failed', id, error: describeUploadFailure(failure) }
    }
  }

  /** A file goes to the deployment for which it was picked, or nowhere. */
  async function upload(current: Connected | null, target: AttachmentStore, id: string) {
    // False without a connection, so that the request to log in still reaches the chip.
    const isLeft = () => current?.session.signal.aborted === true
    const file = find(target, id)?.file
    // The chip may have been removed between `add` and the start of the upload.
    if (!file || underWay.has(id) || isLeft()) return
    function report(event: AttachmentEvent) {
      if (isLeft()) return
      const before = target.read()
      const after = reduceAttachments(before, event)
      // An event for a removed chip returns the same list, so a late result does not bring it
      // back.
      if (after !== before) target.write(after)
    }
    const stopProgress = onUploadProgress(bridge, ({ uploadId, bytesSent, totalBytes }) => {
      if (uploadId === id) report({ type: 'progressed', id, bytesSent, totalBytes })
    })
    // Nothing is awaited between the check above and this line, so two calls for one id cannot
    // both pass.
    underWay.add(id)
    let outcome = await send(current, file, id)
    for (let attempt = 0; outcome.type === 'away'; attempt += 1) {
      report(outcome)
      // The end of the session also ends the wait. The rejection is swallowed because the next
      // check finds out the reason.
      await sleep(clock, laterMs(attempt), current?.session.signal).catch(() => undefined)
      // Nobody wants it any more.
      if (isLeft() || !find(target, id)) break
      outcome = await send(current, file, id)
    }
    underWay.delete(id)
    stopProgress()
    // After a break the outcome is still 'away', but it changes nothing: either the session has
    // ended or the chip is gone.
    report(outcome)
  }

  return {
    add(target, files) {
      if (files.length === 0) return
      const added = files.map(newAttachment)
      target.write([...target.read(), ...added])
      // Taken now and not in the timer, by which time the window may have moved to another
      // deployment.
      const current = connection()
      const waiting = added.filter(({ status }) => status === 'uploading')
      clock.after(DRAW_MS, () => waiting.forEach(({ id }) => void upload(current, target, id)))
    },

    async addImage(target, { resultId, url }) {
      // Made from the result, so that the same image is recognised in this message: 'lamp' gives
      // 'image-lamp'.
      const id = `image-${resultId}`
      const current = connection()
      if (!current) throw new Error('Log in before uploading files.')
      if (underWay.has(id) || find(target, id)) return
      // The chip is written only when the image is there; until then this entry alone holds off a
      // second request.
      underWay.add(id)
      try {
        const client = createUploadClient(current.transport)
        // A key for each time: otherwise two messages would share a file, and lose it together.
        const backendAttachment = await client.attachChatImageFromUrl(url, uniqueId())
        if (current.session.signal.aborted) return
        const { filename } = backendAttachment
        target.write([...target.read(), { id, filename, status: 'ready', backendAttachment }])
      } finally {
        underWay.delete(id)
      }
    },

    retry(target, id) {
      const chip = find(target, id)
      if (chip?.status !== 'failed' || !chip.file) return
      // Clears the old error and leaves 'failed' at once, so a second click stops at the check
      // above.
      target.write(reduceAttachments(target.read(), { type: 'started', id }))
      void upload(connection(), target, id)
    },

    remove(target, id) {
      // Has to be read before the chip goes. A file still uploading has none yet, so no deletion
      // is requested for it.
      const attachment = find(target, id)?.backendAttachment
      target.write(target.read().filter((each) => each.id !== id))
      const current = connection()
      if (!attachment || !current) return
      createUploadClient(current.transport)
        .deleteChatAttachment(attachment)
        .catch(() => undefined) // The deployment clears away by itself what no message took.
    },

    resume(target) {
      // Chips whose upload is still running are passed over by `upload`, so calling this twice
      // starts nothing twice.
      for (const { id, status } of target.read())
        if (status === 'uploading') void upload(connection(), target, id)
    },
  }
}
