/** Pages that came without encryption have no digests. */
export const canMakeDigests = (): boolean => globalThis.crypto?.subtle !== undefined

/** The digest of a text's UTF-8 bytes, or of a file's, in lower-case hexadecimal. */
export async function sha256(content: string | Uint8Array<ArrayBuffer>): Promise<string> {
  const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content
  const digest = await crypto.subtle.digest('SHA-256', bytes)
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
}
