import { setTimeout } from 'node:timers/promises'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { startHost, type TestHost } from '../host/support'
import { calmestMedian } from './median'

const ROUND_TRIPS = 300
const BYTES = 50e6
const LOOKS = 50
const LOOK_MS = 100

export interface BridgeFigures {
  /** The median time, in ms, until a page has the answer of the program. */
  roundTrip: number
  /** What stays in the program's memory after a page sent 50 MB. */
  keptMegabytes: number
}

const ROUND_TRIP_TIMES = `(async () => {
  const times = []
  while (times.length < ${ROUND_TRIPS}) {
    const start = performance.now()
    await host.request('echo', 'value')
    times.push(performance.now() - start)
  }
  return times
})()`

export async function measureBridge(): Promise<BridgeFigures> {
  const test = await startHost()
  try {
    const window = await test.openWindow()
    test.host.bridge.handle('echo', (_caller, value) => value)
    test.host.bridge.handle('length', (_caller, bytes) => (bytes as Uint8Array).length)
    return {
      roundTrip: await calmestMedian(() => test.run(window, ROUND_TRIP_TIMES) as Promise<number[]>),
      keptMegabytes: await measureKept(() =>
        test.run(window, `host.request('length', new Uint8Array(${BYTES}))`),
      ),
    }
  } finally {
    await test.close()
  }
}

async function measureKept(send: () => ReturnType<TestHost['run']>): Promise<number> {
  setFlagsFromString('--expose-gc')
  const collect = runInNewContext('gc') as () => void
  const inUse = () => {
    collect()
    return process.memoryUsage().arrayBuffers
  }
  const before = inUse()
  if ((await send()) !== BYTES) throw new Error('The bytes did not arrive whole.')
  let kept = BYTES
  // The socket lets go of its last frame some time after the answer.
  for (let look = 0; look < LOOKS && kept > BYTES / 10; look += 1) {
    await setTimeout(LOOK_MS)
    kept = Math.max(0, inUse() - before)
  }
  return kept / 1e6
}
