import { join } from 'node:path'

const DISABLED_FEATURES = [
  // A page that is left is gone: its bridge must not linger.
  'BackForwardCache',
  'Translate',
  'MediaRouter',
  'OptimizationHints',
  'AutofillServerCommunication',
  'GlobalMediaControls',
  // It would offer to put a team's files into somebody's own cloud.
  'PdfSaveToDrive',
  // It would start a process for pages to come just when the first window waits for its own.
  'SpareRendererForSitePerProcess',
  'NetworkTimeServiceQuerying',
]

const ENABLED_FEATURES = [
  // Keep what has no right to this machine and its neighbours from every way there.
  'LocalNetworkAccessChecks',
  'LocalNetworkAccessChecksWebSockets',
  'LocalNetworkAccessChecksWebTransport',
  'LocalNetworkAccessChecksWebRTC',
  // Pages can forbid their frames to take the keyboard.
  'BlockingFocusWithoutUserActivation',
  // A framed text shares its process with the frames inside it: each would take one of its own, without an end.
  'IsolateSandboxedIframes:grouping/per-origin',
]

/** What turns a browser into the window engine of one program. */
export function browserFlags(windowClass: string, profileDirectory: string): string[] {
  const isRoot = process.getuid?.() === 0
  return [
    `--user-data-dir=${profileDirectory}`,
    `--class=${windowClass}`,
    // Answers of a server must not outlive the sign-in that they were meant for.
    `--disk-cache-dir=${join(profileDirectory, 'cache')}`,
    '--disk-cache-size=1',
    // Takes back what a desktop adds.
    '--load-extension=',
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--disable-search-engine-choice-screen',
    // The program keeps its secrets itself; the browser must not ask for a keyring password.
    '--password-store=basic',
    '--autoplay-policy=no-user-gesture-required',
    // Nothing calls home.
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-default-apps',
    '--disable-domain-reliability',
    '--disable-sync',
    '--no-pings',
    // Some of it still tries. The browser connects nowhere with this port.
    '--gaia-url=http://localhost:9',
    '--component-updater=url-source=http://localhost:9',
    // A page could look for this machine's neighbours past every content policy.
    '--webrtc-ip-handling-policy=disable_non_proxied_udp',
    // A covered window keeps up with its streams.
    '--disable-backgrounding-occluded-windows',
    '--disable-renderer-backgrounding',
    '--disable-background-timer-throttling',
    `--disable-features=${DISABLED_FEATURES.join(',')}`,
    `--enable-features=${ENABLED_FEATURES.join(',')}`,
    // Overlays need a display of this kind, which Wayland desktops offer as well.
    ...(process.platform === 'linux' && process.env.DISPLAY ? ['--ozone-platform=x11'] : []),
    // The browser refuses to sandbox as root, and would show a warning bar about it.
    ...(isRoot ? ['--no-sandbox', '--test-type'] : []),
  ]
}
