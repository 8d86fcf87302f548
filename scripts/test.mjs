/** Everything that must hold before a change lands. Ends with the count of passed and failed tests. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import {
  ensureBrowser,
  ensurePackages,
  findOnPath,
  main,
  root,
  runBeside,
  SetupError,
} from './setup.mjs'

/** A line for each run. */
const COUNTS = join(root, '.cache/testCounts')

/** Other browsers, desktops for the program, somebody who types there and speaks, and a look at the screen. */
const TOOLS = [
  'firefox-esr',
  'WebKitWebDriver',
  'Xvfb',
  'dbus-run-session',
  'gnome-keyring-daemon',
  'xdotool',
  'openbox',
  'setxkbmap',
  'import',
  'gnome-shell',
  'Xwayland',
  'i3',
  'zenity',
  'xclip',
  'pulseaudio',
  'pactl',
  'flite',
]

function checkTools() {
  const missing = TOOLS.filter((tool) => !findOnPath([tool]))
  if (process.platform !== 'linux' || missing.length === 0) return
  throw new SetupError(
    `The tests need ${missing.join(', ')}. Run .ci/run, which installs what is missing or says how.`,
  )
}

/**
 * The command that runs the tests of these projects. With so many processes, one that interrupts another whenever it
 * wakes up costs a fourteenth of the work.
 */
function runOf(...projects) {
  const batch = findOnPath(['chrt']) ? ['chrt', '--batch', '0'] : []
  const reporters = ['--reporter=dot', '--reporter=./scripts/countReporter.mjs']
  const colors = process.stdout.isTTY ? [] : ['--no-color']
  const chosen = projects.map((name) => `--project=${name}`)
  const [command, ...first] = [...batch, 'npx', 'vitest', 'run', ...chosen]
  return [command, [...first, ...reporters, ...colors, '--silent=passed-only']]
}

await main(async () => {
  checkTools()
  ensurePackages()
  const browser = ensureBrowser()
  const checks = ['typecheck', 'lint', 'style', 'build']
  const running = checks.map((name) => runBeside('npm', ['run', '--silent', name]))
  const faults = (await Promise.all(running)).filter(Boolean)
  if (faults.length > 0) throw new SetupError(faults.join('\n\n'))

  rmSync(COUNTS, { force: true })
  const env = { ...process.env, LOOMWELL_BROWSER: browser, LOOMWELL_TEST_COUNTS: COUNTS }
  // Node.js would read certificates of this workplace with each start, and no test leaves this machine.
  delete env.NODE_EXTRA_CA_CERTS
  // One process prepares the modules of a whole run. Those who wait for it leave time for the other run.
  const units = runBeside(...runOf('node', 'page'), { env })
  const program = spawn(...runOf('program'), { cwd: root, env, stdio: 'inherit' })
  // Ctrl+C reaches both runs as well, which clean up behind themselves.
  process.on('SIGINT', () => {})
  const [status] = await once(program, 'exit')
  const fault = await units
  if (fault) console.error(fault)

  const counts = readFileSync(COUNTS, 'utf8').trim().split('\n').map(JSON.parse)
  if (status !== 0 || fault || counts.length < 2) process.exitCode = 1
  const [passed, failed, skipped] = ['passed', 'failed', 'skipped'].map((kind) =>
    counts.reduce((sum, count) => sum + count[kind], 0),
  )
  console.log(`\n${passed} passed, ${failed} failed${skipped > 0 ? `, ${skipped} skipped` : ''}`)
})
