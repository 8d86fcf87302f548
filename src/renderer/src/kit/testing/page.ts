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

/** What tests of pages run in. A deployment can run beside the page: requests and signals are those of Node.js. */
const page: Environment = {
  name: 'page',
  viteEnvironment: 'client',
  async setup(global, options) {
    const network = NETWORK.map((name) => [name, global[name]])
    const ended = await builtinEnvironments['happy-dom'].setup(global, options)
    Object.assign(global, Object.fromEntries(network))
    return ended
  },
}
export default page
