import { openWebSite } from '../pages/webPage'
import { loadedKilobytes } from '../support/loadedScripts'
import { signIn } from '../support/signIn'

export interface ScriptFigures {
  /** The JavaScript that people wait for, compressed, in KB. */
  signInScreen: number
  /** All that is loaded until the workspace stands. */
  workspace: number
}

export async function measureScripts(): Promise<ScriptFigures> {
  const site = await openWebSite()
  try {
    const page = await site.visit()
    const signInScreen = await loadedKilobytes(page, 'first screen')
    await signIn(page)
    return { signInScreen, workspace: await loadedKilobytes(page, 'now') }
  } finally {
    await site.close()
  }
}
