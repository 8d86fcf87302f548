/** Everything that must hold before a change lands. Ends with the count of passed and failed tests. */
import { ensureBrowser, ensurePackages, findOnPath, main, run, SetupError } from './setup.mjs'

/** Desktops for the program, somebody who types there and speaks, and a look at the screen. */
const TOOLS = [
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
  run('npm', ['run', '--silent', 'typecheck'])
  run('npm', ['run', '--silent', 'lint'])
  const cache = ['--cache', '--cache-location=.cache/prettier']
  run('npx', ['prettier', '--check', ...cache, '--log-level', 'warn', '.'])
  const reporters = ['--reporter=dot', '--reporter=./scripts/countReporter.mjs']
  run('npx', ['vitest', 'run', ...reporters, '--silent=passed-only'], {
    env: { ...process.env, LOOMWELL_BROWSER: browser },
  })
})
