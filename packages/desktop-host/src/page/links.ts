import { afterAllListeners } from './afterAll'

const linkOf = (event: Event): HTMLAnchorElement | undefined =>
  event
    .composedPath()
    .find((target) => target instanceof HTMLAnchorElement && target.hasAttribute('href')) as
    | HTMLAnchorElement
    | undefined

const asksForNewWindow = (event: MouseEvent) =>
  event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey

const isOwnPage = (url: string) => URL.canParse(url) && new URL(url).origin === location.origin

/** The page stays where it is: every other address goes to `request`, and no window opens. */
export function turnLinksIntoRequests(request: (url: string) => void): void {
  window.open = (url) => {
    if (url) request(new URL(url, document.baseURI).href)
    return null
  }

  // A plain click on a link for a new window becomes a navigation, which is caught below.
  addEventListener(
    'click',
    (event) => {
      const link = linkOf(event)
      if (!link?.target || link.target === '_self') return
      const target = link.target
      link.target = '_self'
      setTimeout(() => {
        link.target = target
      })
    },
    { capture: true },
  )
  const openInNewWindow = (event: MouseEvent) => {
    event.preventDefault()
    const link = linkOf(event)
    if (!link) return
    // The program's own places have no window of their own, so they open as after a plain click.
    if (isOwnPage(link.href)) link.click()
    else request(link.href)
  }
  const applies = (event: MouseEvent) => asksForNewWindow(event) && linkOf(event) !== undefined
  afterAllListeners('click', applies, openInNewWindow)
  afterAllListeners('auxclick', applies, openInNewWindow)

  navigation.addEventListener('navigate', (event) => {
    const { url, sameDocument } = event.destination
    if (sameDocument || event.downloadRequest !== null || isOwnPage(url)) return
    event.preventDefault()
    request(url)
  })
}
