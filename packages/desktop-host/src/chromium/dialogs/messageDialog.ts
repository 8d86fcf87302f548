import type { MessageDialog } from '../../host'
import type { Browser } from '../browser'
import type { ChromiumWindow } from '../window'
import { showDialogWindow } from './dialogWindow'
import html from './message.html?raw'

const WIDTH = 440
const SHORTEST = 150

/** Returns the index of the chosen button. */
export async function showMessage(
  browser: Browser,
  productName: string,
  { title = productName, detail = '', ...dialog }: MessageDialog,
  parent: ChromiumWindow | null,
): Promise<number> {
  const answer = await showDialogWindow(browser, {
    kind: 'message',
    html,
    content: { ...dialog, title, detail },
    size: { width: WIDTH, height: SHORTEST },
    parent,
  })
  return typeof answer === 'number' ? answer : dialog.cancelButton
}
