/** The link of a meeting as it may be opened; null for anything but a plain address of the web. */
export function safeMeetingLink(link: unknown): string | null {
  // Safari 17, the last one for older Macs, knows no `URL.parse`.
  const url = typeof link === 'string' && URL.canParse(link.trim()) ? new URL(link.trim()) : null
  return url && url.protocol === 'https:' && !url.username && !url.password ? url.href : null
}
