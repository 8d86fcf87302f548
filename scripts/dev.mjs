/** The program with an interface that reloads while one works on it. */
import { spawn } from 'node:child_process'
import { createServer } from 'vite'
import { join } from 'node:path'
import { main, root } from './setup.mjs'

await main(async () => {
  const server = await createServer({ configFile: join(root, 'vite.config.ts') })
  await server.listen()
  server.printUrls()
  const program = spawn(
    process.execPath,
    [join(root, 'scripts/start.mjs'), ...process.argv.slice(2)],
    {
      stdio: 'inherit',
      env: { ...process.env, LOOMWELL_DEV_SERVER: server.resolvedUrls?.local[0] ?? '' },
    },
  )
  program.on('exit', async (code) => {
    await server.close()
    process.exit(code ?? 0)
  })
})
