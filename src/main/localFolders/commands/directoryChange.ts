import { resolve } from 'node:path'
import { TEMPORARY_DIRECTORY } from '../files'
import { CommandRefusal } from './refusal'

/** An operator, or a word of quoted, escaped and plain pieces. */
const TOKEN = /[;&|()]|(?:"(?:\\[^]|[^"\\])*"|'[^']*'|\\[^]|[^\s;&|()])+/g
const OPERATOR = /^[;&|()]$/
const QUOTED = /^(["'])([^]*)\1$/

/**
 * Refuses a command that says it leaves the folder, so that an agent works where the person expects it.
 * This reads the text only: a command that runs reaches whatever the person can.
 */
export function checkDirectoryChanges(command: string, folder: string): void {
  const tokens = command.match(TOKEN) ?? []
  tokens.forEach((token, place) => {
    if (token !== 'cd' && token !== 'chdir') return
    const target = tokens[place + 1]
    if (!target || OPERATOR.test(target) || /[$`\\]/.test(target)) throw unclear()
    const directory = target.replace(QUOTED, '$2')
    if (directory === '' || /^[-~]/.test(directory)) throw unclear()
    const path = resolve(folder, directory)
    if (!isWithin(folder, path) && !isWithin(TEMPORARY_DIRECTORY, path)) {
      throw new CommandRefusal('cwd_outside_local_folder')
    }
  })
}

const unclear = () => new CommandRefusal('unsupported_cwd_change')
const isWithin = (folder: string, path: string) =>
  path === folder || path.startsWith(folder.endsWith('/') ? folder : `${folder}/`)
