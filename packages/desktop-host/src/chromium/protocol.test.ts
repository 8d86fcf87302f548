import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { findBrowser } from './executable'
import { browserFlags } from './flags'
import { startBrowserProcess } from './process'

const VALUES = [
  [0, 23, 24, 255, 65_536, 2 ** 31 - 1, 2 ** 31, 2 ** 53 - 1],
  [-1, -24, -25, -65_537, -(2 ** 31), -(2 ** 31) - 1, 0.1, -1e300],
  [true, false, null, [], {}, [[{ a: [{ b: null }] }], '']],
  ['plain', 'x'.repeat(300), 'Zoë', '東京', '🧵', 'zero \0 byte', { 'Ä key': 'é'.repeat(70_000) }],
  // It comes in many slices.
  'long '.repeat(100_000),
]

it('says to the browser, and hears from it, whatever a message can hold', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'protocol-'))
  const executable = process.env.LOOMWELL_BROWSER ?? findBrowser() ?? ''
  const flags = [...browserFlags('test', folder), '--headless']
  const { protocol, close } = await startBrowserProcess(executable, flags)
  const { browser } = protocol
  const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank' })
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
  const page = protocol.session(sessionId)
  const { result } = await page.send('Runtime.evaluate', { expression: 'globalThis' })

  const echo = async (value: unknown) => {
    const answer = await page.send('Runtime.callFunctionOn', {
      functionDeclaration: '(value) => value',
      objectId: result.objectId,
      arguments: [{ value }],
      returnByValue: true,
    })
    return answer.result.value as unknown
  }
  expect(await Promise.all(VALUES.map(echo))).toEqual(VALUES)

  await close()
  await rm(folder, { recursive: true, force: true, maxRetries: 10 })
})
