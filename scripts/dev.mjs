/** The program with an interface that reloads while one works on it. */
import { join } from 'node:path'
import { ensurePackages, main, root } from './setup.mjs'
import { start } from './start.mjs'

await main(async () => {
  ensurePackages()
  const { createServer } = await import('vite')
  const server = await createServer({ configFile: join(root, 'vite.config.ts') })
  await server.listen()
  server.printUrls()
  process.exitCode = await start(process.argv[2], {
    LOOMWELL_DEV_SERVER: server.resolvedUrls?.local[0],
  })
  await server.close()
})
