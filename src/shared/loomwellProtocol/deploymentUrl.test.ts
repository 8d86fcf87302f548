/*
 * Pins how a typed address becomes a deployment's origin, and which addresses are refused with
 * which message. Accepted rows also go through `apiBaseUrl`, which adds /v1 to the same origin.
 */
import { expect, it } from 'vitest'
import { apiBaseUrl, normalizeDeploymentBaseUrl } from './deploymentUrl'

const BASE_ONLY = 'Enter the base URL only, without a path, query, or hash.'

// Port 443 vanishes because it is the default of https, to which the address is moved; 8443 stays.
// 'localhost.evil.example' merely begins like this machine's name, so it gets https too.
it.each([
  ['acme.example', 'https://acme.example'],
  ['  HTTP://ACME.example/ ', 'https://acme.example'],
  ['http://acme.example:443', 'https://acme.example'],
  ['http://acme.example:8443', 'https://acme.example:8443'],
  ['user:secret@acme.example', 'https://acme.example'],
  ['192.168.1.20:8000', 'https://192.168.1.20:8000'],
  ['localhost:8000', 'http://localhost:8000'],
  ['localhost.evil.example', 'https://localhost.evil.example'],
  ['127.0.0.1', 'http://127.0.0.1'],
  ['http://[::1]:9', 'http://[::1]:9'],
  ['https://localhost', 'https://localhost'],
])('takes %j for the deployment %s', (typed, origin) => {
  expect(normalizeDeploymentBaseUrl(typed)).toBe(origin)
  expect(apiBaseUrl(typed)).toBe(`${origin}/v1`)
})

it.each([
  [' ', 'Enter your Loomwell URL.'],
  ['http://', 'Enter a valid Loomwell URL.'],
  ['ftp://acme.example', 'Enter a valid Loomwell URL.'],
  ['ws://localhost', 'Enter a valid Loomwell URL.'],
  ['acme.example/v1', BASE_ONLY],
  ['acme.example?team=1', BASE_ONLY],
  ['acme.example#top', BASE_ONLY],
])('refuses %j', (typed, message) => {
  // Status 0 is the default of `LoomwellProtocolError`: no request was made.
  expect(() => normalizeDeploymentBaseUrl(typed)).toThrow(
    expect.objectContaining({ code: 'backend_error', message, status: 0 }),
  )
})
