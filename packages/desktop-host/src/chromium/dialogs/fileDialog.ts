/*
 * Lets a person pick a path in a small browser window while the file system is read on this side.
 * The window's page asks for one folder at a time, `list` answers with its entries, and the final
 * answer ends the dialog as an absolute path, or null when the window closes.
 */
import { readdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, extname, join, resolve, sep } from 'node:path'
import type { FileFilter } from '../../host'
import type { Browser } from '../browser'
import type { ChromiumWindow } from '../window'
import { showDialogWindow } from './dialogWindow'
import html from './file.html?raw'

export interface FileDialogQuestion {
  title: string
  button: string
  chooses: 'file' | 'folder' | 'name'
  proposedName?: string
  filters: readonly FileFilter[]
}

const SIZE = { width: 560, height: 520 }

/** Asks for a file where the desktop has no dialog of its own. */
export async function askForFile(
  browser: Browser,
  { filters, proposedName = '', ...question }: FileDialogQuestion,
  parent: ChromiumWindow | null,
): Promise<string | null> {
  const answer = await showDialogWindow(browser, {
    kind: 'file',
    html,
    content: { ...question, proposedName: basename(proposedName) },
    size: SIZE,
    parent,
    // An empty question means the home folder. The filters stay here, since the page gets only
    // entries that passed them.
    onAsk: (path) => list(String(path || homedir()), question.chooses, filters),
  })
  return typeof answer === 'string' ? resolve(answer) : null
}

async function list(
  path: string,
  chooses: FileDialogQuestion['chooses'],
  filters: readonly FileFilter[],
) {
  const extensions = filters.flatMap((filter) => filter.extensions)
  // Extensions must come in lower case without a dot: "Photo.JPG" is compared as "jpg".
  const isShown = (name: string) =>
    chooses === 'name' ||
    extensions.length === 0 ||
    extensions.includes('*') ||
    extensions.includes(extname(name).slice(1).toLowerCase())
  try {
    const entries = (await readdir(path, { withFileTypes: true }))
      .filter((entry) => !entry.name.startsWith('.'))
      .map((entry) => ({
        name: entry.name,
        path: join(path, entry.name),
        isFolder: entry.isDirectory(),
      }))
      .filter(({ name, isFolder }) => isFolder || (chooses !== 'folder' && isShown(name)))
      .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name))
    // A root such as "/" already ends in the separator, so joining a name adds none.
    return { path, parent: dirname(path), separator: path.endsWith(sep) ? '' : sep, entries }
  } catch {
    // Returned, not thrown: a rejection would leave the page's question without a reply.
    return { error: 'This folder cannot be opened.' }
  }
}
