const LONGEST_CHAIN = 5

type Init = NonNullable<Parameters<typeof fetch>[1]>

/** A page's browser follows redirects by itself. */
const page = (globalThis as { location?: { origin: string } }).location

/**
 * Like `fetch`, but what carries a secret or a body follows redirects within its own origin only: no
 * password and no token ever reaches a server that nobody chose.
 */
export function fetchFromDeployment(url: string, init: Init): Promise<Response> {
  const isPrivate = Boolean(init.body) || new Headers(init.headers).has('Authorization')
  if (!isPrivate || init.redirect === 'error') return fetch(url, init)
  if (!page) return followWithinOrigin(url, init)
  // On the desktop the page comes from elsewhere, and its window refuses such redirects.
  const mode = new URL(url, page.origin).origin === page.origin ? 'same-origin' : 'cors'
  return fetch(url, { ...init, mode })
}

async function followWithinOrigin(start: string, init: Init): Promise<Response> {
  const { origin } = new URL(start)
  let url = start
  let request = init
  for (let hop = 0; hop < LONGEST_CHAIN; hop += 1) {
    const response = await fetch(url, { ...request, redirect: 'manual' })
    const location = response.headers.get('Location')
    if (response.status < 300 || response.status > 399 || !location) return response
    await response.body?.cancel()
    const target = new URL(location, url)
    if (target.origin !== origin) {
      throw new Error(`The deployment points to another server, ${target.host}.`)
    }
    url = target.href
    if (turnsIntoGet(response.status, request.method)) {
      const headers = new Headers(request.headers)
      headers.delete('Content-Type')
      request = { ...request, method: 'GET', body: undefined, headers }
    }
  }
  throw new Error('The deployment redirects without an end.')
}

/** As browsers have always done it. */
const turnsIntoGet = (status: number, method = 'GET') =>
  (status === 303 && method !== 'HEAD') || (status <= 302 && method === 'POST')
