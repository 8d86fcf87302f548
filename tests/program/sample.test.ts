import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { expect, it } from 'vitest'

const SAMPLE = fileURLToPath(new URL('../../dist/main/sample.js', import.meta.url))

it('the sample deployment ends with whoever started it, even before it listens', async () => {
  const sample = spawn(process.execPath, [SAMPLE], {
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    env: { ...process.env, SAMPLE_PORT: '0' },
  })
  const ended = once(sample, 'exit')
  sample.disconnect()
  expect(await ended).toEqual([0, null])
})
