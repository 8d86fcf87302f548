/** Everything that must hold before a change lands. Ends with the count of passed and failed tests. */
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import {
  ensureBrowser,
  ensurePackages,
  findOnPath,
  main,
  root,
  run,
  runBeside,
  SetupError,
} from './setup.mjs'

const COUNT = join(root, '.cache/testCount')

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

await main(async () => {
  checkTools()
  ensurePackages()
  const browser = ensureBrowser()
  const checks = ['typecheck', 'lint', 'style', 'build']
  const running = checks.map((name) => runBeside('npm', ['run', '--silent', name]))
  const faults = (await Promise.all(running)).filter(Boolean)
  if (faults.length > 0) throw new SetupError(faults.join('\n\n'))

  rmSync(COUNT, { force: true })
  try {
    const reporters = ['--reporter=dot', '--reporter=./scripts/countReporter.mjs']
    const colors = process.stdout.isTTY ? [] : ['--no-color']
    // With so many processes, one that interrupts another whenever it wakes up costs a fourteenth of the work.
    const [command, ...first] = [...(findOnPath(['chrt']) ? ['chrt', '--batch', '0'] : []), 'npx']
    run(command, [...first, 'vitest', 'run', ...reporters, ...colors, '--silent=passed-only'], {
      env: { ...process.env, LOOMWELL_BROWSER: browser, LOOMWELL_TEST_COUNT: COUNT },
    })
  } catch (failure) {
    if (!existsSync(COUNT)) throw failure
    process.exitCode = 1
  }
  console.log(`\n${readFileSync(COUNT, 'utf8')}`)
})
