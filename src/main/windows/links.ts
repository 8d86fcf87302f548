import type { HostLinks, HostWindow } from '@loomwell/desktop-host'
import type { WindowRole } from '@shared/bridge'

const WEB = ['http:', 'https:']

/** Whether the link names a place on the web, which the user's browser can show. */
export const isWebLink = (url: string): boolean =>
  URL.canParse(url) && WEB.includes(new URL(url).protocol)

/**
 * Returns what the system may open for a link of a page: an address for the browser, or from a window that
 * is no chat a new message for the mail program. Other links lead nowhere.
 */
function outsideAddress(url: string, role: WindowRole): string | null {
  if (isWebLink(url)) return new URL(url).href
  const isMail = URL.canParse(url) && new URL(url).protocol === 'mailto:'
  return isMail && role !== 'chat' ? messageAddress(new URL(url)) : null
}

/** Opens what a person chooses in a window, as far as it may leave the program. */
export function openLinksOutside(window: HostWindow, role: WindowRole, links: HostLinks): void {
  window.onOpenRequest((url) => {
    const address = outsideAddress(url, role)
    if (!address) return
    links.open(address).catch((error) => console.warn('[index] failed to open a link:', error))
  })
}

/** Mail programs also take files to attach from such a link, which nobody asked for. */
const KEPT_FIELDS = ['to', 'cc', 'subject', 'body']

function messageAddress({ pathname, search }: URL): string {
  // Unlike in a web address, a plus sign stands for itself.
  const fields = new URLSearchParams(search.replaceAll('+', '%2B'))
  const kept = [...fields]
    .filter(([name]) => KEPT_FIELDS.includes(name.toLowerCase()))
    .map(([name, value]) => `${name.toLowerCase()}=${encodeURIComponent(value)}`)
  return `mailto:${pathname}${kept.length > 0 ? `?${kept.join('&')}` : ''}`
}
