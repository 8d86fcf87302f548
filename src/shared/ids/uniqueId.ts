/** A random UUID; pages served without a secure origin have no source of them and get another unique text. */
export const uniqueId = (): string =>
  globalThis.crypto?.randomUUID?.() ?? `${Date.now()}-${Math.random().toString(36).slice(2)}`
