import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'
import { alias } from './vite.config.ts'

/** Whatever tests talk to runs on this machine, also behind a proxy. */
const { no_proxy, NO_PROXY = no_proxy } = process.env
const direct = [NO_PROXY, 'localhost', '127.0.0.1'].filter(Boolean).join()

/** How long a test waits for what doesn't come. Whoever looks for a mistake of their own sets less. */
const { TEST_PATIENCE_MS = '30000' } = process.env

export default defineConfig({
  plugins: [react()],
  resolve: { alias },
  test: {
    restoreMocks: true,
    env: { NO_PROXY: direct, no_proxy: direct, LC_ALL: 'C.UTF-8', TEST_PATIENCE_MS },
    // For a busy machine. Nobody waits that long for what works.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: Number(TEST_PATIENCE_MS) } },
    setupFiles: 'src/shared/testing/patience.ts',
    // Modules are loaded once for all tests of a worker: whatever a test changes, it puts back.
    isolate: false,
    // So that no test leans on the one before it. `--sequence.seed` plays another order.
    sequence: { shuffle: { files: false, tests: true }, seed: 1 },
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          environment: 'node',
          include: ['{src,packages,scripts}/**/*.test.ts'],
        },
      },
      {
        extends: true,
        test: {
          name: 'page',
          environment: './src/renderer/src/kit/testing/page.ts',
          include: ['src/renderer/**/*.test.tsx'],
          setupFiles: 'src/renderer/src/kit/testing/setup.ts',
        },
      },
      {
        extends: true,
        test: {
          name: 'program',
          environment: 'node',
          include: ['tests/**/*.test.ts'],
          globalSetup: ['tests/build.mjs', 'tests/support/slowMachine.ts'],
          testTimeout: 120_000,
          hookTimeout: 120_000,
        },
      },
    ],
  },
})
