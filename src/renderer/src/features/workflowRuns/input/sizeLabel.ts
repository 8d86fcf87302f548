const KIB = 1024
const MIB = KIB ** 2

/** "1536 bytes" is 1.5 KiB; from ten on, tenths say nothing more. */
export function sizeLabel(bytes: number): string {
  if (bytes < KIB) return `${bytes} bytes`
  if (bytes < MIB) return `${(bytes / KIB).toFixed(bytes < 10 * KIB ? 1 : 0)} KiB`
  return `${(bytes / MIB).toFixed(bytes < 2 * MIB ? 1 : 0)} MiB`
}
