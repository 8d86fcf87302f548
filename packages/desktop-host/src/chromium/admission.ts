import type { ProtocolEvent } from './protocol'

type Paused = ProtocolEvent<'Fetch.requestPaused'>
export type Headers = { name: string; value: string }[]

/** Requests that scripts make and whose answers they read. */
const SCRIPTED = new Set(['XHR', 'Fetch', 'Preflight', 'Other'])

export const isScripted = ({ resourceType }: Paused) => SCRIPTED.has(resourceType)

/** The answer to the browser's question whether the page may send what it is about to send. */
export function preflightAnswer(origin: string, asked: Record<string, string>): Headers {
  const header = (name: string) =>
    Object.entries(asked).find(([key]) => key.toLowerCase() === name)?.[1] ?? ''
  return [
    { name: 'Access-Control-Allow-Origin', value: origin },
    { name: 'Access-Control-Allow-Methods', value: header('access-control-request-method') },
    { name: 'Access-Control-Allow-Headers', value: header('access-control-request-headers') },
    { name: 'Access-Control-Allow-Private-Network', value: 'true' },
    { name: 'Access-Control-Max-Age', value: '7200' },
  ]
}

/** The deployment's answer, readable by the program's own pages and by no other. */
export const admittedHeaders = (origin: string, headers: Headers = []): Headers => [
  ...headers.filter(({ name }) => !name.toLowerCase().startsWith('access-control-')),
  { name: 'Access-Control-Allow-Origin', value: origin },
  { name: 'Access-Control-Expose-Headers', value: '*' },
]

/** Where a redirecting answer leads, or null. */
export function redirectTarget({ request, responseStatusCode, responseHeaders }: Paused) {
  if (!responseStatusCode || responseStatusCode < 300 || responseStatusCode > 399) return null
  const location = responseHeaders?.find(({ name }) => name.toLowerCase() === 'location')?.value
  return location && URL.canParse(location, request.url) ? new URL(location, request.url) : null
}
