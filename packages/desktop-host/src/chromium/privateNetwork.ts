import { lookup } from 'node:dns/promises'
import { BlockList } from 'node:net'

/** This machine and the networks that no address of the internet leads to. */
const privateAddresses = new BlockList()
for (const [network, prefix] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
] as const) {
  privateAddresses.addSubnet(network, prefix, 'ipv4')
}
for (const [network, prefix] of [
  ['::', 127],
  ['fc00::', 7],
  ['fe80::', 10],
] as const) {
  privateAddresses.addSubnet(network, prefix, 'ipv6')
}

/** Whether an address leads to this machine or to its neighbours, also by a public name. */
export async function isPrivateAddress({ hostname }: URL): Promise<boolean> {
  if (/(^|\.)localhost\.?$/.test(hostname)) return true
  const host = hostname.replace(/^\[|\]$/g, '')
  const found = await lookup(host, { all: true }).catch(() => {
    // The browser may still reach it through a proxy, but then not in this network.
    return []
  })
  return found.some(({ address, family }) =>
    privateAddresses.check(address, family === 6 ? 'ipv6' : 'ipv4'),
  )
}
