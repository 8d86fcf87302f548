import type { Browser } from './chromium/browser'
import { askForFile } from './chromium/dialogs/fileDialog'
import { showMessage } from './chromium/dialogs/messageDialog'
import type { ChromiumWindows } from './chromium/windows'
import type { HostDialogs, HostWindow } from './host'
import type { FileQuestion } from './platform'

export interface DialogsOptions {
  browser: Browser
  productName: string
  windows: Pick<ChromiumWindows, 'find' | 'handleOfFocused'>
  /** The desktop's own file dialog; rejects where there is none. */
  askDesktop: (question: FileQuestion) => Promise<string | null>
}

/** Messages come in a window of the program; files are chosen with the desktop's dialog where it has one. */
export function createDialogs(options: DialogsOptions): HostDialogs {
  const { browser, productName, windows, askDesktop } = options

  async function ask(
    question: Omit<FileQuestion, 'parent'>,
    parent: HostWindow | null | undefined,
  ) {
    try {
      return await askDesktop({
        ...question,
        parent: parent ? await windows.handleOfFocused() : '',
      })
    } catch {
      const isNew = question.method === 'SaveFile'
      const { title, button = isNew ? 'Save' : 'Open', proposedName, folder, filters } = question
      const chooses = isNew ? 'name' : folder ? 'folder' : 'file'
      return askForFile(
        browser,
        { title, button, chooses, proposedName, filters },
        windows.find(parent),
      )
    }
  }

  return {
    showMessage: (dialog, parent) =>
      showMessage(browser, productName, dialog, windows.find(parent)),
    saveFile: (dialog, parent) => ask({ method: 'SaveFile', ...dialog }, parent),
    openFile: (dialog, parent) => ask({ method: 'OpenFile', ...dialog }, parent),
  }
}
