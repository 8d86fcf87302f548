import type { SampleDeploymentOptions } from '@loomwell/sample-deployment'
import type { Browser } from 'playwright-core'
import { beforeEach } from 'vitest'
import { openWebSite, startBrowser, type OpenWebSite, type WebSite } from './webPage'

/** One for all test files of a worker, which ends it. */
let browser: Browser | undefined

/** Gives each test of a file a deployment of its own, which nobody has visited yet. */
export function freshWebSite(options?: SampleDeploymentOptions): WebSite {
  let site: OpenWebSite
  beforeEach(async () => {
    if (!browser?.isConnected()) browser = await startBrowser()
    site = await openWebSite(options, browser)
    return () => site.close()
  })
  return {
    get deployment() {
      return site.deployment
    },
    visit: () => site.visit(),
    enter: (path, how) => site.enter(path, how),
  }
}
