import { builtinEnvironments, type Environment } from 'vitest/runtime'

const NETWORK = [
  'AbortController',
  'AbortSignal',
  'DOMException',
  'FormData',
  'Headers',
  'Request',
  'Response',
  'fetch',
]

/** What the page says belongs to the test that runs, and the console of tests is only there after the page. */
const consoleOfTests = new Proxy(console, {
  get: (_, method) => Reflect.get(globalThis.console, method),
})

/** What tests of pages run in. A deployment can run beside the page: requests and signals are those of Node.js. */
const page: Environment = {
  name: 'page',
  viteEnvironment: 'client',
  async setup(global, options) {
    const network = NETWORK.map((name) => [name, global[name]])
    const own = global.console
    global.console = consoleOfTests
    const ended = await builtinEnvironments['happy-dom'].setup(global, options)
    Object.assign(global, Object.fromEntries(network), { console: own })
    return ended
  },
}
export default page
