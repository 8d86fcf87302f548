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

export async function parseForm(body: Buffer, contentType: string): Promise<FormParts> {
  if (!contentType.startsWith('multipart/form-data')) {
    throw new ApiError(415, 'Expected multipart/form-data')
  }
  const form = await new Response(new Uint8Array(body), {
    headers: { 'content-type': contentType },
  })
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

export function parseJson(body: Buffer, contentType: string): unknown {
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
export async function describeBody(body: Buffer, contentType: string): Promise<unknown> {
  if (body.length === 0) return null
  try {
    if (contentType.startsWith('application/json')) return parseJson(body, contentType)
    if (contentType.startsWith('multipart/form-data')) {
      const parts = await parseForm(body, contentType)
      return Object.entries(parts).flatMap(([name, value]) =>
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
    return body.toString('utf8')
  }
  return { bytes: body.length }
}
