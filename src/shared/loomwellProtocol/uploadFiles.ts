import { wholeNumber } from '../json/checks'
import { recordOf } from '../json/records'
import { optionalNonEmptyString, type Args } from './args'
import { LoomwellProtocolError, type LoomwellErrorCode } from './errors'

/** A file as it crosses the bridge. */
export interface UploadFilePayload {
  name: string
  contentType?: string
  bytes: Uint8Array | number[]
}

export interface NamedUploadFile {
  name: string
  contentType: string
  bytes: Uint8Array
}

export type MultipartPart =
  | { type: 'field'; name: string; value: string }
  | { type: 'file'; name: string; filename: string; contentType: string; bytes: Uint8Array }

const isByte = wholeNumber(0, 255)

/** The bytes of a file as it crossed the bridge; undefined when the value has none. */
export function bytesOf(value: unknown): Uint8Array | undefined {
  if (value instanceof Uint8Array) return value
  return Array.isArray(value) && value.every(isByte) ? Uint8Array.from(value) : undefined
}

/** The file with its name, type and bytes; fails with the caller's message when one is unusable. */
export function requireNamedUploadFile(
  payload: unknown,
  message: string,
  code: LoomwellErrorCode = 'validation_failed',
): NamedUploadFile {
  const file = recordOf(payload)
  const name = optionalNonEmptyString(file.name)
  const bytes = bytesOf(file.bytes)
  if (!name || !bytes) throw new LoomwellProtocolError(code, message)
  const contentType = typeof file.contentType === 'string' ? file.contentType : ''
  return { name, contentType: contentType || 'application/octet-stream', bytes }
}

const filePart = (name: string, file: NamedUploadFile): MultipartPart => ({
  type: 'file',
  name,
  filename: file.name,
  contentType: file.contentType,
  bytes: file.bytes,
})

/** The one file of a form that makes no sense without it. */
export const requiredFilePart = (file: unknown, kind: string): MultipartPart =>
  filePart(
    'file',
    requireNamedUploadFile(file, `${kind} upload requires a file payload.`, 'backend_error'),
  )

/** One field part when the value is a text that is not blank, else none. */
export function optionalFieldPart(name: string, value: unknown): MultipartPart[] {
  const text = optionalNonEmptyString(value)
  return text === undefined ? [] : [{ type: 'field', name, value: text }]
}

export type FileDropRequest = Args<
  'files' | 'scope' | 'destinationPath' | 'instructions' | 'classification' | 'idempotencyKey'
>

/** The parts of a file-drop batch; one unusable file fails the whole batch. */
export function fileDropParts(request: FileDropRequest): MultipartPart[] {
  const files = Array.isArray(request.files) ? request.files : []
  const scope = typeof request.scope === 'string' ? request.scope : ''
  return [
    ...files.map((file) =>
      filePart('files', requireNamedUploadFile(file, 'Upload requires a named file payload.')),
    ),
    { type: 'field', name: 'scope', value: scope || 'private' },
    ...optionalFieldPart('destination_path', request.destinationPath),
    ...optionalFieldPart('instructions', request.instructions),
    ...optionalFieldPart('classification', request.classification),
    ...optionalFieldPart('idempotency_key', request.idempotencyKey),
  ]
}

/** What is wrong when a file would be stored under a name of another type; undefined when they match. */
export const uploadExtensionMismatch = (path: string, filename: string): string | undefined =>
  extensionOf(path) === extensionOf(filename)
    ? undefined
    : 'The upload source path and filename extensions do not match.'

function extensionOf(path: string): string {
  const name = path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
  const dot = name.lastIndexOf('.')
  return dot > 0 ? name.slice(dot).toLowerCase() : ''
}
