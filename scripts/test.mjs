/** Everything that must hold before a change lands. Ends with the count of passed and failed tests. */
import { ensureBrowser, ensurePackages, main, run } from './setup.mjs'

await main(async () => {
  ensurePackages()
  const browser = ensureBrowser()
  run('npm', ['run', '--silent', 'typecheck'])
  run('npm', ['run', '--silent', 'lint'])
  run('npx', ['prettier', '--check', '--log-level', 'warn', '.'])
  const reporters = ['--reporter=dot', '--reporter=./scripts/countReporter.mjs']
  run('npx', ['vitest', 'run', ...reporters, '--silent=passed-only'], {
    env: { ...process.env, LOOMWELL_BROWSER: browser },
  })
})
