/**
 * Makes what people install, a Debian package, and the feed that offers it to those who have an older one.
 *   npm run package            for the stable channel
 *   npm run package unstable   can be installed beside a stable one
 * LOOMWELL_RELEASE_SITE is the address under which people will find both.
 */
import { execFileSync } from 'node:child_process'
import {
  chmodSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { basename, dirname, join, relative } from 'node:path'
import { pathToFileURL } from 'node:url'
import { buildInto } from './build.mjs'
import { KEY_FILES, makeKey, readKeys, signFeed } from './releaseKeys.mjs'
import { ensurePackages, main, root, run, SetupError } from './setup.mjs'

const ARCHITECTURE = { x64: 'amd64', arm64: 'arm64' }[process.arch]

const DEPENDS = [
  'chromium (>= 150) | google-chrome-stable (>= 150) | microsoft-edge-stable (>= 150) | brave-browser | chromium-browser',
  'libc6 (>= 2.34), libstdc++6, libx11-6, libxrandr2, libxt6, libxtst6, xdg-utils',
]
/** Installed along unless somebody objects. Without one of them the program lacks something and says so. */
const RECOMMENDS = [
  'gnome-keyring | kwalletmanager',
  'pipewire-audio | pipewire-pulse | pulseaudio, pulseaudio-utils',
  'ffmpeg, libpocketsphinx3, pocketsphinx-en-us',
  // Agents like to write with these signs.
  'fonts-noto-color-emoji',
]

/** Of the packages that stay packages: no sources, no types, nothing for other systems. */
const LOADED = /\.(?:[cm]?js|json|node|so|wasm)$/
const ELSEWHERE = new RegExp(`musl|/prebuilds/(?!linux-${process.arch}/)`)

const read = (path) => readFileSync(join(root, path))

function put(file, content, mode = 0o644) {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content, { mode })
}

/** The system does it: Node.js alone has 100 MB, and reading them here takes far longer. */
function copy(from, to, mode = 0o644) {
  mkdirSync(dirname(to), { recursive: true })
  copyFileSync(from, to)
  chmodSync(to, mode)
}

const filesIn = (folder) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .sort()

/** Lays everything out as it will lie on a person's machine. */
async function layOut(stage, channel, publicKey) {
  const release = await describeRelease(channel)
  const { name } = release
  const program = join(stage, 'usr/lib', name)
  // Everybody on the machine may read and start it, whatever is usual where it is built.
  process.umask(0o022)
  rmSync(stage, { recursive: true, force: true })
  await buildRelease(program, channel, publicKey)
  const packages = [...new Set(release.nativePackages.flatMap(packagesFor))]
  putProgram(program, release, packages)
  putOnDesktop(stage, release)
  put(join(stage, `usr/share/doc/${name}/copyright`), takeLicences(program, packages))
  put(join(stage, 'DEBIAN/control'), controlFile(release, sizeOf(stage)))
  return release
}

async function describeRelease(channel) {
  const { runnerImport } = await import('vite')
  const load = async (file) => (await runnerImport(join(root, file), { configFile: false })).module
  const identity = (await load('src/shared/releaseIdentity.ts')).releaseIdentityFor(channel)
  const { NATIVE } = await load('vite.main.config.ts')
  const { version, description } = JSON.parse(read('package.json'))
  return {
    identity,
    name: identity.protocol,
    version,
    // For Debian "1.0.0-beta" would come after "1.0.0".
    debianVersion: version.replace('-', '~'),
    description,
    nativePackages: NATIVE,
  }
}

/** The settings are for this build alone. */
async function buildRelease(folder, channel, publicKey) {
  process.env.LOOMWELL_RELEASE_CHANNEL = channel
  process.env.LOOMWELL_RELEASE_PUBLIC_KEY = publicKey
  try {
    await buildInto(folder)
  } finally {
    delete process.env.LOOMWELL_RELEASE_CHANNEL
    delete process.env.LOOMWELL_RELEASE_PUBLIC_KEY
  }
}

/** Where a package of the program lies, and all that it needs and this machine has. */
function packagesFor(name) {
  const folder = `node_modules/${name}`
  if (!existsSync(join(root, folder))) return []
  const { dependencies, optionalDependencies } = JSON.parse(read(`${folder}/package.json`))
  return [folder, ...Object.keys({ ...dependencies, ...optionalDependencies }).flatMap(packagesFor)]
}

/** What stands beside the built files: packages, Node.js and the version. */
function putProgram(program, { name, debianVersion }, packages) {
  for (const file of packages.flatMap((folder) => filesIn(join(root, folder)))) {
    const path = file.slice(root.length)
    if (LOADED.test(path) && !ELSEWHERE.test(path)) copy(file, join(program, path))
  }
  put(join(program, 'package.json'), '{ "type": "module" }\n')
  put(join(program, 'version'), `${debianVersion}\n`)
  copy(process.execPath, join(program, name), 0o755)
}

/** The launcher, and how the desktop finds it. */
function putOnDesktop(stage, { name, identity }) {
  const script = (file) =>
    String(read(`packages/desktop-host/src/linux/updates/${file}`))
      .replaceAll('@NAME@', name)
      .replaceAll('@DATA@', identity.userDataDir)
  put(join(stage, 'usr/bin', name), script('launcher.sh'), 0o755)
  put(join(stage, 'DEBIAN/postrm'), script('removed.sh'), 0o755)
  const icon = read('src/renderer/src/kit/assets/loomwell-logo.png')
  put(join(stage, `usr/share/icons/hicolor/256x256/apps/${name}.png`), icon)
  put(
    join(stage, `usr/share/applications/${name}.desktop`),
    `[Desktop Entry]
Type=Application
Name=${identity.productName}
Comment=Your team's documents, chats with agents, and meetings
Exec=${name} %u
Icon=${name}
Categories=Office;
MimeType=x-scheme-handler/${identity.protocol};
StartupWMClass=${name}
`,
  )
}

/** The build has listed those of the packages that became part of its files. */
function takeLicences(program, packages) {
  const listed = filesIn(program).filter((file) => file.endsWith('/licences.md'))
  const own = packages.flatMap((folder) =>
    readdirSync(join(root, folder))
      .filter((file) => /^licen[cs]e/i.test(file))
      .map((file) => join(root, folder, file)),
  )
  const node = ['../LICENSE', '../share/doc/nodejs/LICENSE']
    .map((path) => join(dirname(process.execPath), path))
    .filter(existsSync)
  const texts = [...listed, ...own, ...node].map((file) => readFileSync(file, 'utf8'))
  for (const file of listed) rmSync(file)
  return texts.join('\n\n')
}

const sizeOf = (folder) => filesIn(folder).reduce((sum, file) => sum + statSync(file).size, 0)

const controlFile = ({ name, debianVersion, description }, size) => `Package: ${name}
Version: ${debianVersion}
Architecture: ${ARCHITECTURE}
Maintainer: Loomwell <support@loomwell.example>
Installed-Size: ${Math.ceil(size / 1024)}
Depends: ${DEPENDS.join(', ')}
Recommends: ${RECOMMENDS.join(', ')}
Section: misc
Priority: optional
Description: ${description}
 Documents of a team in spaces, chats with agents, meetings and dictation.
`

/**
 * Empties the folder and puts the package into it, and the feed if there are keys to sign it. Returns the
 * package's path.
 */
export async function makePackage(folder, channel, keys, compression = 'xz') {
  rmSync(folder, { recursive: true, force: true })
  const stage = join(folder, 'stage')
  const { identity, version } = await layOut(stage, channel, keys.publicKey)
  const file = `${identity.artifactPrefix}-${version}-${ARCHITECTURE}.deb`
  // One commit gives the same package, byte for byte.
  const committedAt = execFileSync('git', ['log', '-1', '--format=%ct'], { cwd: root })
  const options = ['--root-owner-group', `-Z${compression}`]
  run('dpkg-deb', [...options, '--build', stage, join(folder, file)], {
    env: { ...process.env, SOURCE_DATE_EPOCH: String(committedAt).trim() },
    stdio: ['ignore', 'ignore', 'inherit'],
  })
  rmSync(stage, { recursive: true })
  if (keys.privateKeys.length > 0) {
    writeFeed(join(folder, file), identity.updateChannel, version, keys.privateKeys)
  }
  return join(folder, file)
}

/** Puts the feed beside the package that it offers. Returns its path. */
export function writeFeed(file, channel, version, privateKeys) {
  const [sum] = String(execFileSync('sha512sum', [file])).split(' ')
  const sha512 = Buffer.from(sum, 'hex').toString('base64')
  const name = `${channel}-linux-${process.arch}.json`
  const files = [{ url: basename(file), size: statSync(file).size, sha512 }]
  const path = join(dirname(file), name)
  writeFileSync(path, signFeed(JSON.stringify({ name, version, files }), privateKeys))
  return path
}

/** The first package that is published makes the key. On a machine of CI it would be lost. */
function findKeys() {
  const { publicFile, privateFile } = KEY_FILES
  const isPublished = Boolean(process.env.LOOMWELL_RELEASE_SITE)
  if (isPublished && !process.env.CI && !existsSync(publicFile)) {
    makeKey()
    console.log(`Your updates are signed with a new key, in ${privateFile}
Keep a copy of that file in a safe place: installed programs take no update without it.
Commit ${relative(root, publicFile)}, by which they know it.`)
  }
  const keys = readKeys()
  if (isPublished && keys.privateKeys.length === 0) {
    const remedy = keys.publicKey
      ? `Copy it from where you have published before: ${privateFile}`
      : 'Publish from a machine of your own first, which makes that key.'
    console.warn(
      `This package has no feed: the key that signs it is not on this machine.\n${remedy}`,
    )
  }
  return keys
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  await main(async () => {
    if (process.platform !== 'linux' || !ARCHITECTURE) {
      throw new SetupError('Packages are made on Linux, for x64 and arm64.')
    }
    ensurePackages()
    const channel = process.argv[2] === 'unstable' ? 'unstable' : 'stable'
    if (!process.env.LOOMWELL_RELEASE_SITE) {
      console.warn('This package will find no updates: LOOMWELL_RELEASE_SITE names no site.')
    }
    console.log(await makePackage(join(root, 'dist/release', channel), channel, findKeys()))
  })
}
