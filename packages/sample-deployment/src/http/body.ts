import { z } from 'zod'
import { ApiError } from './errors.ts'

/** A file part of a form. */
export const uploadedFile = z.instanceof(File)

/** The most that one file may bring along in a request. Larger ones go straight to storage. */
export const MAX_SENT_BYTES = 150 * 1024 ** 2

export function requireSize({ size }: { size: number }, limit: number) {
  if (size > limit) throw new ApiError(413, 'This file is too large')
}

/** The form's parts by name; a name that came several times holds them all, in order. */
type FormParts = Record<string, string | File | (string | File)[]>

/** What came with a request, read as what somebody takes it for. */
export interface RequestBody {
  readonly bytes: Buffer
  json(): unknown
  /** Read once: a large file in it takes its time. */
  form(): Promise<FormParts>
}

export function createBody(bytes: Buffer<ArrayBuffer>, contentType: string): RequestBody {
  let form: Promise<FormParts> | undefined
  return {
    bytes,
    json: () => parseJson(bytes, contentType),
    form: () => (form ??= parseForm(bytes, contentType)),
  }
}

async function parseForm(body: Buffer<ArrayBuffer>, contentType: string): Promise<FormParts> {
  if (!contentType.startsWith('multipart/form-data')) {
    throw new ApiError(415, 'Expected multipart/form-data')
  }
  const form = await new Response(body, { headers: { 'content-type': contentType } })
    .formData()
    .catch(() => {
      throw new ApiError(400, 'The form could not be read')
    })
  const parts: FormParts = {}
  for (const name of new Set(form.keys())) {
    const values = form.getAll(name)
    const [first] = values
    if (first !== undefined) parts[name] = values.length === 1 ? first : values
  }
  return parts
}

function parseJson(body: Buffer, contentType: string): unknown {
  if (!contentType.startsWith('application/json')) {
    throw new ApiError(415, 'Expected application/json')
  }
  try {
    return JSON.parse(body.toString('utf8'))
  } catch {
    throw new ApiError(400, 'The request body is not valid JSON')
  }
}

/** The body as the log shows it. */
export async function describeBody(body: RequestBody, contentType: string): Promise<unknown> {
  const { bytes } = body
  if (bytes.length === 0) return null
  try {
    if (contentType.startsWith('application/json')) return body.json()
    if (contentType.startsWith('multipart/form-data')) {
      return Object.entries(await body.form()).flatMap(([name, value]) =>
        [value]
          .flat()
          .map((part) =>
            typeof part === 'string'
              ? { name, value: part }
              : { name, filename: part.name, contentType: part.type, bytes: part.size },
          ),
      )
    }
  } catch {
    return bytes.toString('utf8')
  }
  return { bytes: bytes.length }
}
