import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Browser } from './browser'
import { TITLED, titleScript } from './fileWindowScripts'
import type { ProtocolSession } from './protocol'

/** A page that is laid out and printed where nobody sees it. */
export interface Stage {
  page: ProtocolSession
  close(): Promise<void>
}

export async function openStage(
  browser: Browser,
  onTitle: (title: string) => void,
): Promise<Stage> {
  const profile = await mkdtemp(join(tmpdir(), 'page-'))
  const { protocol, close } = await browser.startHeadless(profile)
  const { targetId } = await protocol.browser.send('Target.createTarget', { url: 'about:blank' })
  const { sessionId } = await protocol.browser.send('Target.attachToTarget', {
    targetId,
    flatten: true,
  })
  const page = protocol.session(sessionId)
  await Promise.all([
    page.send('Page.enable'),
    page.send('Runtime.enable'),
    page.send('Page.setLifecycleEventsEnabled', { enabled: true }),
    followTitle(page, onTitle),
  ])
  return {
    page,
    async close() {
      await close()
      await rm(profile, { recursive: true, force: true })
    },
  }
}

async function followTitle(page: ProtocolSession, onTitle: (title: string) => void) {
  page.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === TITLED) onTitle(payload)
  })
  await Promise.all([
    page.send('Runtime.addBinding', { name: TITLED }),
    page.send('Page.addScriptToEvaluateOnNewDocument', { source: titleScript }),
  ])
}

/** With the page's own paper size, colours and pictures. */
export async function printPage(page: ProtocolSession): Promise<Uint8Array> {
  const { data } = await page.send('Page.printToPDF', {
    printBackground: true,
    preferCSSPageSize: true,
  })
  return new Uint8Array(Buffer.from(data, 'base64'))
}
