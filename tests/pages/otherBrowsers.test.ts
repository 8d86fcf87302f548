/*
 * Leads Firefox and Safari at the same time through signing in, a chat, a file, the calendar and
 * the workflows. Both get the same copy of the pages, into which a script has been put that
 * gathers errors in localStorage, but each has a deployment of its own. The copy has to be ready
 * before the tests start, and the errors are read at the very end.
 */
import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createSampleDeployment, SAMPLE_PASSWORD } from '@loomwell/sample-deployment'
import { beforeAll, it } from 'vitest'
import { openDisplay } from '../support/display'
import { ENTER, NEW_LINE, startFirefox, startSafari } from '../support/webDriver'
import { PAGES } from './webPage'

/** Keeps whatever goes wrong in the page, from its first moment on. */
const REPORTER = `<script>
  const report = (...faults) => (localStorage.faults = [localStorage.faults, ...faults].join(' '))
  console.error = report
  addEventListener('error', ({ message }) => report(message))
  addEventListener('unhandledrejection', ({ reason }) => report(reason))
  // As in Safari 17, the last one for older Macs.
  delete URL.parse
</script>`

const pages = mkdtempSync(join(tmpdir(), 'pages-'))
beforeAll(async () => {
  cpSync(PAGES, pages, { recursive: true })
  const start = join(pages, 'index.html')
  // $& puts the matched tag back, and the reporter follows it directly, ahead of the page's own
  // scripts. As it is part of a replacement string, a dollar sign in it could be taken for a
  // pattern.
  writeFileSync(start, readFileSync(start, 'utf8').replace('<head>', `$&${REPORTER}`))
  const display = await openDisplay({ hasCard: true })
  // Vitest calls the returned function once the tests of the file are over.
  return () => {
    display.close()
    rmSync(pages, { recursive: true })
  }
})

it.concurrent.for([
  ['Firefox', startFirefox],
  ['Safari', startSafari],
] as const)('leads through a day in %s', async ([, start], { expect, onTestFinished }) => {
  const site = await createSampleDeployment({ pages })
  onTestFinished(() => site.close())
  const { open, run, find, press, type } = await start(onTestFinished)

  await open(site.origin)
  await press('Continue')
  await press('Email')
  await type('maria@northlight.example')
  await press('Password')
  await type(SAMPLE_PASSWORD + ENTER)

  await press('Ask Loomwell')
  // Eight line breaks make nine lines. Equal heights below mean that the field has grown with them
  // and hides none.
  await type(`Are we on track?${NEW_LINE.repeat(8)}Show me the numbers.`)
  const { shown, needed } = (await run(`
    const { clientHeight, scrollHeight } = document.activeElement
    return { shown: clientHeight, needed: scrollHeight }`)) as Record<string, number>
  expect(shown).toBe(needed)
  await type(ENTER)
  await find('days until the launch')

  await press('Search')
  await type('Launch plan')
  await press('engineering/Launch/Launch plan.md')
  await press('Edit')
  await find('Markdown editor')
  await type(`${ENTER}From another browser`)
  await find('Saved just now')

  await press('Show calendar')
  await press('Week')
  await find('Ten minutes, standing')
  await open(`${site.origin}/inbox`)
  await find('Meeting reminder')

  await press('More destinations')
  await press('Workflows')
  await find('Weekly launch report')
  await run(`
    const list = document.querySelector('[aria-label="Workflow status"]')
    list.focus()
    // Safari opens it by itself, unless the page takes the key.
    addEventListener('keydown', ({ defaultPrevented }) => {
      window.isOpened = !defaultPrevented || list.matches(':open')
    })`)
  // The listener sits on the window, so it runs after the handlers further down and sees whether
  // one of them has prevented the default.
  await type(' ')
  expect(await run('return window.isOpened')).toBe(true)
  await press('Weekly launch report')
  await find('Write the report')

  await press('Show chats')
  await press('Are we on track?')
  await find('days until the launch')
  // The faults outlast the page loads in between, as the origin stays the same. Where none was
  // reported the member is undefined, which arrives here as null.
  expect(await run('return localStorage.faults')).toBeNull()
})
