import { openWebSite } from '../pages/webPage'
import { awaitedKilobytes } from '../support/loadedScripts'
import { signIn } from '../support/signIn'

export interface ScriptFigures {
  /** The JavaScript that people wait for, compressed, in KB. */
  signInScreen: number
  /** The same for somebody who is signed in. */
  workspace: number
}

export async function measureScripts(): Promise<ScriptFigures> {
  const site = await openWebSite()
  try {
    const page = await site.visit()
    const signInScreen = await awaitedKilobytes(page)
    await signIn(page)
    await page.reload()
    await page.getByRole('textbox', { name: 'Ask Loomwell' }).waitFor()
    return { signInScreen, workspace: await awaitedKilobytes(page) }
  } finally {
    await site.close()
  }
}
