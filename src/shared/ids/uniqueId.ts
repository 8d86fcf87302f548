/** A random UUID. Pages without a secure origin lack `crypto.randomUUID`, but not random bytes. */
export function uniqueId(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  const hex = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
  const [start, version, variant] = [hex.slice(0, 12), `4${hex.slice(13, 16)}`, hex.slice(17, 20)]
  return `${start.slice(0, 8)}-${start.slice(8)}-${version}-8${variant}-${hex.slice(20)}`
}
