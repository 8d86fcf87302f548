import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import { BlockList, Socket } from 'node:net'
import { isRecord, recordOf } from '@shared/json/records'

/** This machine and its neighbours: no address of the internet leads there. */
const PRIVATE_NETWORKS = new BlockList()
for (const [address, prefix] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
] as const) {
  PRIVATE_NETWORKS.addSubnet(address, prefix, 'ipv4')
}
for (const [address, prefix] of [
  ['::', 127],
  ['fc00::', 7],
  ['fe80::', 10],
] as const) {
  PRIVATE_NETWORKS.addSubnet(address, prefix, 'ipv6')
}

export const isPrivateAddress = (address: string): boolean =>
  PRIVATE_NETWORKS.check(address, address.includes(':') ? 'ipv6' : 'ipv4')

/** Node.js tells here which connection a request of `fetch` takes. */
const HEADERS_SENT = 'undici:client:sendHeaders'

/**
 * Runs a request to a deployment. Returns its answer, and whether the deployment has a private address. A name can be
 * looked up to another address a moment later, so only the connection itself counts.
 */
export async function askWhere<Answer>(
  baseUrl: string,
  request: () => Promise<Answer>,
): Promise<{ answer: Answer; isPrivate: boolean }> {
  const { origin } = new URL(baseUrl)
  let isPrivate = false
  const note = (message: unknown) => {
    const { request, socket } = recordOf(message)
    const isOurs = isRecord(request) && String(request.origin) === origin
    if (isOurs && socket instanceof Socket) isPrivate = isPrivateAddress(socket.remoteAddress ?? '')
  }
  subscribe(HEADERS_SENT, note)
  try {
    return { answer: await request(), isPrivate }
  } finally {
    unsubscribe(HEADERS_SENT, note)
  }
}
