/**
 * Gives a transport its display name; an unlisted one, such as websocket, reads SSE.
 */
export const TRANSPORT_NAMES = { streamable_http: 'Streamable HTTP', sse: 'SSE', stdio: 'STDIO' }

export const transportName = (transport: string): string =>
  transport === 'stdio' || transport === 'streamable_http'
    ? TRANSPORT_NAMES[transport]
    : TRANSPORT_NAMES.sse
