import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { HIDDEN, type LoginItem, type PlatformOptions } from '../platform'

const configHome = () => process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
const dataHome = () => process.env.XDG_DATA_HOME || join(homedir(), '.local/share')

/** A command, as desktop entries quote it. */
const line = (command: readonly string[]) => command.map(quote).join(' ')

/** Only what needs it: outside of the large desktops `xdg-open` takes quotes for a part of the name. */
const quote = (part: string) =>
  /^[\w./:=-]+$/.test(part)
    ? part
    : `"${part.replaceAll(/[\\"`$]/g, (sign) => `\\${sign}`).replaceAll('%', '%%')}"`

/** By the class the desktop finds the entry of a window, and so its name and picture. */
const entry = ({ name, productName, icon }: PlatformOptions, ...lines: string[]) =>
  [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${productName}`,
    ...(icon ? [`Icon=${icon}`] : []),
    `StartupWMClass=${name}`,
    ...lines,
    '',
  ].join('\n')

/** Desktops start every entry of the autostart folder when the user logs in. */
export function createLoginItem(options: PlatformOptions): LoginItem {
  const { name, startCommand } = options
  const folder = join(configHome(), 'autostart')
  const file = join(folder, `${name}.desktop`)
  return {
    // Some desktops keep an entry that a person has switched off there.
    isSet: () =>
      readFile(file, 'utf8').then(
        (text) => !/^(Hidden=true|X-GNOME-Autostart-enabled=false)$/m.test(text),
        () => false,
      ),
    async set(open) {
      if (!open) return rm(file, { force: true })
      await mkdir(folder, { recursive: true })
      await writeFile(file, entry(options, `Exec=${line([...startCommand, HIDDEN])}`))
    },
  }
}

/** Returns whether it is new. */
function putEntry(folder: string, fileName: string, content: string): boolean {
  const file = join(folder, fileName)
  if (existsSync(file) && readFileSync(file, 'utf8') === content) return false
  try {
    mkdirSync(folder, { recursive: true })
    writeFileSync(file, content)
    return true
  } catch (error) {
    console.warn(`[desktop-host] the desktop cannot be told of "${fileName}":`, error)
    return false
  }
}

/** Desktops lend their keys to programs that have an entry with a dot in its name. Returns that name. */
export function describeProgram(options: PlatformOptions): string {
  const id = `app.${options.name}`
  const lines = [`Exec=${line(options.startCommand)}`, 'NoDisplay=true']
  putEntry(join(dataHome(), 'applications'), `${id}.desktop`, entry(options, ...lines))
  return id
}

/** Tells the desktop which program follows links of the scheme, unless it knows. */
export function registerLinkScheme(options: PlatformOptions, scheme: string): void {
  const { name, startCommand } = options
  const folder = join(dataHome(), 'applications')
  const fileName = `${name}-${scheme}.desktop`
  const type = `x-scheme-handler/${scheme}`
  const content = entry(
    options,
    `Exec=${line(startCommand)} %u`,
    `MimeType=${type};`,
    'NoDisplay=true',
  )
  if (!putEntry(folder, fileName, content)) return
  spawn('xdg-mime', ['default', fileName, type], { stdio: 'ignore' }).on('error', () => {
    // Desktops without the tool still find the entry itself.
  })
}
