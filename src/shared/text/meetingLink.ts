/** The link of a meeting as it may be opened; null for anything but a plain address of the web. */
export function safeMeetingLink(link: unknown): string | null {
  const url = typeof link === 'string' ? URL.parse(link.trim()) : null
  return url && url.protocol === 'https:' && !url.username && !url.password ? url.href : null
}
