import { isRfc4122Uuid } from '@shared/ids/uuid'
import { textOf } from '@shared/json/records'
import { lastSegment } from '@shared/text/pathSegments'
import type { ActivityPayload } from './activityPayload'
import type { LiveActivity, ReadActivity } from './liveActivity'
import { redactDisplaySecrets } from './secrets'

/** How older deployments report a read: by its number alone. */
const READ_STATUS = /^read file:\s*(\d+)$/i

/** The name to show for a file. Some files are stored under an id, which says nothing to a person. */
export function displayFilename(filename: string, path?: string): string | undefined {
  const name = filename.trim()
  if (name && !isRfc4122Uuid(name)) return name
  if (!path || isRfc4122Uuid(path.trim())) return undefined
  return lastSegment(path) ?? path
}

function readCount(payload: ActivityPayload, message: string): number | undefined {
  if (typeof payload.count === 'number') return payload.count
  const digits = READ_STATUS.exec(message)?.[1]
  return digits === undefined ? undefined : Number(digits)
}

export function readActivityFromStream(payload: ActivityPayload): ReadActivity | undefined {
  const message = textOf(payload.message) ?? ''
  const count = readCount(payload, message)
  if (payload.activity !== 'file_read' && count === undefined) return undefined
  const path = textOf(payload.path) || undefined
  return {
    message: redactDisplaySecrets(message),
    count,
    path,
    filename: displayFilename(textOf(payload.filename) ?? '', path),
    operationId: textOf(payload.operation_id) || undefined,
  }
}

export function liveActivityFromReadActivity(read: ReadActivity): LiveActivity {
  const name =
    read.filename ?? read.path ?? (READ_STATUS.test(read.message) ? 'file' : read.message)
  return {
    kind: 'reading',
    message: redactDisplaySecrets(`Read ${name}`),
    operationId: read.operationId,
  }
}

const isSameRead = (held: ReadActivity, read: ReadActivity): boolean =>
  (read.count !== undefined && held.count === read.count) ||
  (read.path !== undefined && held.path === read.path)

/** A read that names its operation is listed once; another takes the place of the same one before it. */
export function appendReadActivity(
  reads: readonly ReadActivity[] = [],
  read: ReadActivity,
): readonly ReadActivity[] {
  const { operationId } = read
  if (operationId)
    return reads.some((held) => held.operationId === operationId) ? reads : [...reads, read]
  const index = reads.findIndex((held) => isSameRead(held, read))
  return index < 0 ? [...reads, read] : reads.with(index, read)
}
