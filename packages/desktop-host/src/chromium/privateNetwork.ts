import { lookup } from 'node:dns/promises'
import { BlockList } from 'node:net'

type Network = readonly [address: string, prefix: number]

function listOf(ipv4: readonly Network[], ipv6: readonly Network[]): BlockList {
  const list = new BlockList()
  for (const [address, prefix] of ipv4) list.addSubnet(address, prefix, 'ipv4')
  for (const [address, prefix] of ipv6) list.addSubnet(address, prefix, 'ipv6')
  return list
}

const ownAddresses = listOf(
  [
    ['0.0.0.0', 8],
    ['127.0.0.0', 8],
  ],
  [['::', 127]],
)
/** The networks that no address of the internet leads to. */
const neighbours = listOf(
  [
    ['10.0.0.0', 8],
    ['100.64.0.0', 10],
    ['169.254.0.0', 16],
    ['172.16.0.0', 12],
    ['192.168.0.0', 16],
  ],
  [
    ['fc00::', 7],
    ['fe80::', 10],
  ],
)

/** Whether an address leads to this machine, also by a public name. */
export const isThisMachine = (url: URL): Promise<boolean> => leadsTo([ownAddresses], url)

/** Whether an address leads to this machine or to its neighbours, also by a public name. */
export const isPrivateAddress = (url: URL): Promise<boolean> =>
  leadsTo([ownAddresses, neighbours], url)

async function leadsTo(places: readonly BlockList[], { hostname }: URL): Promise<boolean> {
  if (/(^|\.)localhost\.?$/.test(hostname)) return true
  const host = hostname.replace(/^\[|\]$/g, '')
  const found = await lookup(host, { all: true }).catch(() => {
    // The browser may still reach it through a proxy, but then not in this network.
    return []
  })
  return found.some(({ address, family }) =>
    places.some((place) => place.check(address, family === 6 ? 'ipv6' : 'ipv4')),
  )
}
