import { LoomwellProtocolError } from './errors'

const SCHEME = /^[a-z][a-z0-9+.-]*:\/\//i
const LOOPBACK_HOST = /^(localhost|::1|\[::1\]|127(\.\d{1,3}){3})$/i

const refuse = (message: string) => new LoomwellProtocolError('backend_error', message)

/** The origin of the deployment whose address a person typed; anything but this machine is moved to https. */
export function normalizeDeploymentBaseUrl(input: string): string {
  const typed = input.trim()
  if (!typed) throw refuse('Enter your Loomwell URL.')
  const url = parseUrl(SCHEME.test(typed) ? typed : `http://${typed}`)
  if (url.protocol === 'http:' && !LOOPBACK_HOST.test(url.hostname)) url.protocol = 'https:'
  // Browsers keep a blank or a stray sign in a host's name, encoded; no host is called so.
  const isEncoded = url.hostname.includes('%')
  if (isEncoded || (url.protocol !== 'https:' && url.protocol !== 'http:')) {
    throw refuse('Enter a valid Loomwell URL.')
  }
  if (!url.hostname) throw refuse('Loomwell URL must include a host.')
  if (url.pathname !== '/' || url.search || url.hash) {
    throw refuse('Enter the base URL only, without a path, query, or hash.')
  }
  return `${url.protocol}//${url.host}`
}

/** Where every REST path of the deployment begins. */
export const apiBaseUrl = (input: string): string => `${normalizeDeploymentBaseUrl(input)}/v1`

function parseUrl(text: string): URL {
  try {
    return new URL(text)
  } catch {
    throw refuse('Enter a valid Loomwell URL.')
  }
}

export const isOnThisMachine = (url: string): boolean => LOOPBACK_HOST.test(new URL(url).hostname)
