import type { MultipartPart } from '@shared/loomwellProtocol'

/** A copy, so that a file never shares its storage with whoever made it. */
export const blobBytes = (bytes: ArrayLike<number>): Uint8Array<ArrayBuffer> =>
  new Uint8Array(bytes)

/** The parts as a form that a page can send. */
export function formOf(parts: readonly MultipartPart[]): FormData {
  const form = new FormData()
  for (const part of parts) {
    if (part.type === 'field') {
      form.append(part.name, part.value)
    } else {
      const { name, filename, contentType, bytes } = part
      form.append(name, new File([blobBytes(bytes)], filename, { type: contentType }))
    }
  }
  return form
}
